/*
 * Lists the setting rows for the editor that opens in a column's cells, grouped by `edittype`.
 * Each row's condition names the edit types it belongs to, and some also look at another setting,
 * so changing one row can show or hide others. Nearly all values live in the nested settings
 * object, two levels below the column; `textlength` and `rowcount` stand on the column itself.
 */
import { all, any, is, not, off, on } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  list,
  number,
  onOff,
  own,
  readOnly,
  select,
  type PanelRow,
  type RowCondition,
  type Target,
} from '@/components/designer/panel/rows'
import { namesRow } from '@/components/designer/panel/refer-pairs/pairs'
import ReferPairs from '@/components/designer/panel/refer-pairs/ReferPairs.vue'
import { server } from '@/lib/server'

/** The settings of a column's cell editor stand one level below the column's own options. */
const setting = (name: string) => `options.options.${name}`

/**
 * Ties a row to one edit type plus further conditions, all of which must hold: `of('refer',
 * inWindow)` needs the type `refer` and `droprefer` switched off.
 */
const of = (edittype: string, ...conditions: RowCondition[]) => all(is('edittype', edittype), ...conditions)

/**
 * Means that the reference is not a dropdown, so it covers the side drawers as well as the dialog.
 */
const inWindow = off(setting('droprefer'))
/**
 * A blank or absent `opentype` counts as the dialog, so columns stored without one do not ask for
 * a drawer size. With `ltr` none of the listed values matches and the size row appears. It is
 * combined with `inWindow`, because an `opentype` chosen earlier says nothing once the reference
 * drops down.
 */
const inDrawer = not(any(is(setting('opentype'), '', 'dialog', undefined, null)))
/**
 * Divides the rows of a select: a remote one asks for a data source and its label and value
 * fields, one that is not remote for a typed list of choices. A radio has that list whatever this
 * setting says.
 */
const isRemote = on(setting('bremote'))

/**
 * For lengths, row counts and decimal places, which start at 0. The `min` and `max` rows of a
 * number do not use it, as those limits may be negative.
 */
const wholeNumber = () => number({ min: 0, step: 1 })

/**
 * A path such as `setting('min')` stands for `options.options.min`, so the column must carry both
 * levels of `options`. The list of choices lies one level deeper still, at
 * `options.options.options`.
 */
export const cellEditorRows: readonly PanelRow[] = [
  {
    label: '显示类型:',
    path: setting('timeformat'),
    editor: buttons('HH:mm', 'HH:mm:ss'),
    when: of('time'),
  },

  { label: '只能拍照(App):', path: setting('capture'), editor: onOff(), when: of('image') },
  { label: '文件类型:', path: setting('fileextend'), placeholder: '例如 .doc,.xls', when: of('image') },
  { label: '图片宽度:', path: setting('imagewidth'), when: of('image') },
  { label: '图片高度:', path: setting('imageheight'), when: of('image') },
  { label: '文件夹名称:', path: setting('atttype'), placeholder: '不填默认系统路径', when: of('image') },
  { label: '路由名称:', path: setting('route'), when: of('image', () => server().edition === 'core') },
  {
    label: 'OCR识别:',
    path: setting('ocrtype'),
    editor: buttons(['ocrcard', '卡证OCR'], ['ocr', '文字OCR'], ['invoice', '发票'], ['', '无']),
    when: of('image'),
  },
  {
    path: setting('invoicetype'),
    placeholder: '自定义该处识别的发票类型标识',
    when: of('image', is(setting('ocrtype'), 'invoice')),
  },
  { label: 'Base64存储:', path: setting('base64'), editor: onOff(), when: of('image') },
  {
    label: '图片限制大小:',
    path: setting('imgsize'),
    editor: number({ min: 0 }),
    placeholder: '默认200k',
    when: of('image', on(setting('base64'))),
  },

  { label: '强制刷新:', path: setting('forcerefresh'), editor: onOff(), when: of('refer') },
  { label: '自动参照:', path: setting('autorefer'), editor: onOff(), when: of('refer') },
  { label: '参照检查:', path: setting('autocheck'), editor: onOff(), when: of('refer') },
  { label: '下拉式参照:', path: setting('droprefer'), editor: onOff(), when: of('refer') },
  {
    label: '下拉显示模板:',
    path: setting('droptemplate'),
    editor: area(),
    placeholder: '如：名称:{{cname}} 编号:{{ccode}},必须通过 {{参照窗口字段名}} 来绑定字段',
    when: of('refer', on(setting('droprefer'))),
  },
  {
    label: '弹窗方式:',
    path: setting('opentype'),
    editor: buttons(
      ['dialog', '模态窗口'],
      ['ltr', '左侧边栏'],
      ['rtl', '右侧边栏'],
      ['ttb', '上侧边栏'],
      ['btt', '下侧边栏'],
    ),
    when: of('refer', inWindow),
  },
  {
    label: '侧边栏大小:',
    path: setting('drawersize'),
    placeholder: '默认50%',
    when: of('refer', inWindow, inDrawer),
  },
  {
    label: '参照窗体:',
    path: setting('referformid'),
    beside: {
      text: '选择参照窗体',
      icon: 'el-icon-search',
      // Hands over the inner settings object, the same level that the other `refer` rows write to,
      // not the column. The casts check nothing at run time: a column without its outer `options`
      // would throw here.
      run: ({ options }, panel) => panel.openReferFormList((options as Target).options as Target),
    },
    when: of('refer'),
  },
  { label: '参照类型:', path: setting('refertype'), editor: readOnly(), when: of('refer') },
  { label: '参照检查字段:', path: setting('keyfield'), when: of('refer') },
  { label: '对应字段:', path: 'options.options', editor: own(ReferPairs), when: of('refer') },
  { ...namesRow('参照窗口字段:', setting('referfield')), when: of('refer') },
  { ...namesRow('参照回写字段1:', setting('retfield')), when: of('refer') },
  { label: '窗体宽度:', path: setting('dialogwidth'), when: of('refer') },
  { label: '窗体高度:', path: setting('dialogheight'), when: of('refer') },

  {
    label: '输入长度:',
    path: 'textlength',
    editor: wholeNumber(),
    when: is('edittype', 'text', 'textarea'),
  },
  { label: '显示行数:', path: 'rowcount', editor: wholeNumber(), when: of('textarea') },

  {
    label: '日期类型:',
    path: setting('viewtype'),
    editor: buttons(['date', '日期'], ['year', '年'], ['month', '月'], ['week', '周']),
    when: of('date'),
  },

  { label: '小数位数:', path: setting('precision'), editor: wholeNumber(), when: of('number') },
  { label: '最小值:', path: setting('min'), editor: number({ plain: true }), when: of('number') },
  { label: '最大值:', path: setting('max'), editor: number({ plain: true }), when: of('number') },

  { label: '选中值:', path: setting('truelabel'), when: of('checkbox') },
  { label: '选中显示值:', path: setting('trueview'), when: of('checkbox') },
  { label: '未选中值:', path: setting('falselabel'), when: of('checkbox') },
  { label: '未选中显示值:', path: setting('falseview'), when: of('checkbox') },

  { label: '允许自定义添加:', path: setting('bcreate'), editor: onOff(), when: of('select') },
  { label: '远程取数:', path: setting('bremote'), editor: onOff(), when: of('select') },
  {
    label: '数据源:',
    path: setting('datasource'),
    editor: select(
      (_target, { datasource }) =>
        datasource
          .filter(({ type }) => ['ajax', 'userdef', 'script'].includes(type))
          .map(({ sourcecode, title }) => [sourcecode, title]),
      { free: true, clearable: true },
    ),
    when: of('select', isRemote),
  },
  { label: 'Label字段:', path: setting('labelname'), when: of('select', isRemote) },
  { label: 'Value字段:', path: setting('valuename'), when: of('select', isRemote) },
  {
    path: setting('options'),
    editor: list({
      head: {},
      inputs: [
        { path: 'value', placeholder: '值' },
        { path: 'label', placeholder: '名称' },
      ],
      add: { text: '添加列', entry: () => ({ label: '', value: '' }) },
    }),
    when: any(of('select', not(isRemote)), of('radio')),
  },
]
