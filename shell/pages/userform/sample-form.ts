import type { ControlDescriptor } from '@common/design'

const column = (span: number, ...items: ControlDescriptor[]) => ({ span, items })
const layout = (key: string, ...cols: ControlDescriptor[]) => ({ type: 'layout', key, cols })

const button = (btnfun: string, text: string, btntype: string, clickevent: string) => {
  const name = `button_${btnfun || 'find'}`
  return { type: 'button', key: name, name, text, btnfun, btntype, size: 'mini', disabled: false, clickevent }
}

const input = (field: string, title: string, textlength: number, settings: object) => ({
  type: 'text',
  key: `txt_${field}`,
  name: `txt_${field}`,
  title,
  field,
  isfilter: false,
  textlength,
  options: {
    labelcolor: '#1d1f1f',
    labelfontsize: 14,
    required: true,
    locked: true,
    defaultValue: '',
    placeholder: '',
    autosize: false,
    breadonly: false,
    showpwd: false,
    rows: 3,
    ...settings,
  },
})

const date = {
  type: 'date',
  key: 'txt_ddate',
  name: 'txt_ddate',
  title: '单据日期',
  field: 'ddate',
  isfilter: false,
  options: { viewtype: 'date', width: '100%', required: true, locked: false, defaultValue: '@@date' },
}

const findDialog = `this.form.showDialog({ name: 'form_list_sa_sobillfilter', title: '测试', width: '60%', height: '500px' })`

const buttons = {
  type: 'btngroup',
  key: 'group1',
  name: 'group1',
  size: 'small',
  cols: [
    button('add', '新增', 'primary', 'this.form.addVoucher()'),
    button('edit', '修改', 'primary', 'this.form.editVoucher()'),
    button('giveup', '放弃', 'primary', 'this.form.giveUp()'),
    button('del', '删除', 'warning', 'this.form.deleteVoucher()'),
    button('save', '保存', 'success', 'this.form.saveVoucher()'),
    button('commit', '提交', 'primary', 'this.form.commitVoucher(true)'),
    button('uncommit', '撤销', 'warning', 'this.form.commitVoucher(false)'),
    button('', '查找', 'primary', findDialog),
  ],
}

/** The head of a document, as designers store it. */
export const sampleForm: ControlDescriptor[] = [
  layout('bar', column(16, layout('bar_inner', column(24, buttons))), column(8)),
  layout(
    'head',
    column(
      24,
      layout(
        'head_1',
        column(6, input('ccode', '单据编号', 20, {})),
        column(6),
        column(6, input('ccorpname', '组织名称1', 60, {})),
        column(6, input('cdepcode', '部门编号', 20, { required: false, defaultValue: '@@depcode' })),
      ),
      layout(
        'head_2',
        column(6, input('cmaker', '制单人', 20, { defaultValue: '@@maker' })),
        column(6),
        column(6, input('corgtypename', '类型名称', 20, {})),
        column(6, date),
      ),
    ),
  ),
]
