/*
 * Holds the property rows of all form inputs in one ordered list, in which an entry carries the
 * input types it applies to. `inputRows` picks the entries of one type when a panel asks for them,
 * and portal pages and big screens borrow some of them by path through `asInForms`. Whether a
 * picked row is then shown depends on its `when` condition, which looks at the selected control.
 * That is why one path may stand in several rows, told apart by type or by condition. Some edits
 * reach other properties too, through the hooks from `operations.ts`.
 */
import { commonRules } from '@/lib/format/rules'
import { ServerType } from '@/lib/server'
import {
  buttonKinds,
  copiedField,
  display,
  headField,
  mobileHidden,
  spacing,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import {
  all,
  any,
  blank,
  filled,
  is,
  not,
  notEmptyText,
  off,
  on,
  setAndOff,
} from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  colour,
  dataSet,
  heading,
  list,
  number,
  numeric,
  onOff,
  readOnly,
  select,
  text,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { dateDefaults, defaultChoices } from './default-values'
import { labelFormats, pickerFormats } from './formats'
import { allButOf } from './matrix'
import { emptyField, fieldOrNone, pickReferForm, setCkValue } from './operations'

/**
 * The one source for the type names, the `InputType` union and what `allBut` starts from. A name
 * added here joins at once the rows that use `inputTypes` or `allBut(...)`, such as the title row,
 * which leaves out 'label' alone. Rows that spell out their types, such as the formatter row for
 * 'date', 'datetime' and 'number', have to be extended by hand. `as const` keeps the literal
 * names; without it the union would widen to string.
 */
const inputTypes = [
  'text',
  'refer',
  'textarea',
  'number',
  'date',
  'datetime',
  'time',
  'radiogroup',
  'checkbox',
  'checkboxgroup',
  'select',
  'switch',
  'slider',
  'label',
  'cascader',
  'upload',
  'richtext',
  'comment',
  'color',
] as const

/**
 * Indexing the tuple by number gives the union of its elements, so the type follows the list by
 * itself. A misspelt name in the `types` of a row or in a call of `allBut` then fails to compile
 * instead of silently matching no input.
 */
type InputType = (typeof inputTypes)[number]

/**
 * `types` is required, so a row cannot be added without saying who has it. `inputRows` returns the
 * entries under the wider type `PanelRow` but does not strip the field, so it is still there at
 * run time and goes along when a caller spreads a row into a copy.
 */
interface InputRow extends PanelRow {
  types: readonly InputType[]
}

/**
 * Subtracts from the full list once, while the module loads. With the 19 types above,
 * `allBut('upload')` yields 18 and `boxes`, which names six exceptions, yields 13. Use it where a
 * property is the rule and its absence the exception, and keep in mind that a new type is then
 * included until it is named as an exception.
 */
const allBut = allButOf(inputTypes)

/** What has a width, a placeholder and can be made read-only. */
const boxes = allBut('switch', 'slider', 'label', 'checkbox', 'upload', 'comment')
/**
 * These types take their items from one of three places: the fixed list in `options.options`, a
 * remote source under `options.bremote`, or the row's data under `options.browdata`. The fixed
 * list is offered only while both flags are off, and the row data switch only while the remote one
 * is off. For a radio group the remote switch also goes away once row data is on; for the other
 * two its first condition holds already, so it stays. 'cascader' is left out because its source
 * rows depend on neither flag.
 */
const choices: readonly InputType[] = ['select', 'checkboxgroup', 'radiogroup']
/**
 * The part of `choices` whose items can be laid out as buttons or inline, which a drop-down has no
 * use for. The badge rows build on each other: the field row needs a remote source and items shown
 * as buttons, and the type row needs a remote source and a filled `options.badgefield`.
 */
const groups: readonly InputType[] = ['checkboxgroup', 'radiogroup']
/**
 * Both types have two rows for `options.defaultValue`: an on/off editor while `options.trueval` is
 * blank, and a text box once it is filled. `setCkValue` keeps the stored default in step with
 * that. Typing 'Y' as the checked value resets the default to ''; emptying it again clears both
 * named values and sets the default to false. For this reason the general default row leaves these
 * types out, or they would get a third editor for the same path.
 */
const checks: readonly InputType[] = ['switch', 'checkbox']

/**
 * Shared by the cascader and by the remote source of `choices`, both of which store under
 * `options.datasource`. Portal pages and big screens build an editor of their own for that path in
 * `page-rows.ts`, so a change to this list does not reach them.
 */
const requests = dataSet(['ajax', 'userdef'])
/**
 * One editor for the part before and the part after a text or number input. The first item of each
 * pair is what gets stored in `predisplay` or `enddisplay`, so renaming it would orphan stored
 * forms, while the second is only the text on the button.
 */
const partKinds = buttons(['text', '文本'], ['icon', '图标'], ['button', '按钮'])
/**
 * Has neither `types` nor `when`, because it is spread into two rows that add them: one for items
 * from row data, one for items from a remote source. Both write the same `innermargin`, which lies
 * beside `options` and not inside it, so a margin entered under one source is still there after
 * changing to the other.
 */
const buttonMargin = {
  label: '元素内边距(margin)',
  path: 'innermargin',
  editor: text(),
  placeholder: '2px 5px 2px 5px',
}

/**
 * A drawer size makes sense only for a reference that opens from a side. An unset
 * `options.opentype` means the modal dialog, and the test against 'dialog' alone would let it
 * pass, hence the `filled` before it. Example: 'rtl' shows the size row, 'dialog' and unset do
 * not. The drop-down test is needed as well, because switching `options.droprefer` on hides the
 * row for the opening mode but leaves a stored 'rtl' in place.
 */
const inDrawer = all(
  off('options.droprefer'),
  filled('options.opentype'),
  not(is('options.opentype', 'dialog')),
)
/**
 * Used by the width and height of the linked window, which mean nothing in full screen. Both parts
 * are needed: with linking off and full screen never set, the second alone would still offer a
 * size. The size of the reference window itself, `options.dialogwidth` and `options.dialogheight`,
 * is a separate pair that does not depend on this.
 */
const inWindow = all(on('options.linkinto'), off('options.linkfullscreen'))
/**
 * An upload can be bound to a field of the record only while it takes a single file. Switching
 * `options.multiple` runs `emptyField`, which sets `field` to '' in either direction, so no
 * binding lingers behind the hidden row and the field has to be chosen again after switching back.
 * The Base64 rows test the same path with `setAndOff`, a condition of its own, so do not swap one
 * for the other unseen.
 */
const ofRecord = off('options.multiple')

/** The properties of all inputs, in the order in which the panel shows them. */
const rows: readonly InputRow[] = [
  { types: inputTypes, ...mobileHidden },
  { types: inputTypes, label: '名称', path: 'name', editor: readOnly() },
  {
    types: inputTypes,
    label: '标签位置',
    path: 'labelPosition',
    editor: buttons(['top', '居上'], ['', '无']),
  },
  { types: inputTypes, label: '提示信息', path: 'memo', editor: area(3) },
  { types: allBut('label'), label: '标题', path: 'title', editor: text() },
  {
    types: allBut('label'),
    label: '标签宽度',
    path: 'labelwidth',
    editor: text(),
    placeholder: '如100px',
    note: '不填写则继承Form窗体统一宽度设定',
  },
  { types: ['text', 'refer', 'textarea'], label: '输入长度', path: 'textlength', editor: number() },

  { types: ['slider'], label: '最大值', path: 'options.max', editor: number() },
  { types: ['slider'], label: '最小值', path: 'options.min', editor: number() },

  {
    types: allBut('upload', 'comment', 'label'),
    label: '查询条件',
    path: 'isfilter',
    editor: onOff(),
    afterEdit: emptyField,
  },

  { types: ['comment'], label: '*类型名称', path: 'target', editor: text() },
  { types: ['comment'], label: '*宽度', path: 'commitwidth', editor: text() },
  { types: ['comment'], label: '简单输入模式', path: 'bsimple', editor: onOff() },

  { types: allBut('upload'), ...copiedField, editor: fieldOrNone, when: off('frommasterdata') },
  {
    types: ['date'],
    label: '显示类型',
    path: 'options.datetype',
    editor: select([
      ['date', '日期'],
      ['year', '年'],
      ['month', '年月'],
      ['week', '周'],
    ]),
    placeholder: '日期',
    when: filled('field'),
  },
  {
    types: ['date', 'datetime', 'number'],
    label: '格式化字符串',
    path: 'options.formatter',
    editor: select(pickerFormats),
    when: filled('field'),
  },
  { types: ['number'], label: '显示小数零值', path: 'zeroshow', editor: onOff() },
  {
    types: ['text'],
    label: '验证类型',
    path: 'regex',
    editor: select(() => commonRules().map(({ code, name }) => [code, name]), { free: true }),
  },

  // References.
  { types: ['refer'], label: '强制刷新', path: 'options.forcerefresh', editor: onOff() },
  { types: ['refer'], label: '自动参照', path: 'options.autorefer', editor: onOff() },
  { types: ['refer'], label: '参照检查', path: 'options.autocheck', editor: onOff() },
  {
    types: ['refer'],
    label: '允许多选',
    path: 'options.multisel',
    editor: onOff(),
    when: off('options.autocheck'),
  },
  { types: ['refer'], label: '下拉式参照', path: 'options.droprefer', editor: onOff() },
  {
    types: ['refer'],
    label: '下拉显示模板',
    path: 'options.droptemplate',
    editor: area(3),
    placeholder: '如：名称:{{cname}} 编号:{{ccode}},必须通过 {{参照窗口字段名}} 来绑定字段',
    when: on('options.droprefer'),
  },
  {
    types: ['refer'],
    label: '弹窗方式',
    path: 'options.opentype',
    editor: buttons(
      ['dialog', '模态窗口'],
      ['ltr', '左侧边栏'],
      ['rtl', '右侧边栏'],
      ['ttb', '上侧边栏'],
      ['btt', '下侧边栏'],
    ),
    note: '默认模态窗口',
    when: off('options.droprefer'),
  },
  {
    types: ['refer'],
    label: '侧边栏大小',
    path: 'options.drawersize',
    editor: text(),
    placeholder: '默认50%',
    note: '百分比或具体尺寸，如50%或者500px',
    when: inDrawer,
  },
  {
    types: ['refer'],
    label: '参照窗体',
    path: 'options.referformid',
    editor: text(),
    beside: pickReferForm,
  },
  { types: ['refer'], label: '联查穿透', path: 'options.linkinto', editor: onOff() },
  {
    types: ['refer'],
    label: '参照联查窗体',
    path: 'options.referviewformid',
    editor: text(),
    beside: pickReferForm,
    when: on('options.linkinto'),
  },
  {
    types: ['refer'],
    label: '联查窗体参数(formpara)',
    path: 'options.linkpara',
    editor: area(3),
    note: '联查窗体打开时的formpara参数，格式：{参数:值},可以通过_this.form获取窗体数据',
    when: on('options.linkinto'),
  },
  {
    types: ['refer'],
    label: '参照关联字段',
    path: 'options.reflinkfield',
    editor: text(),
    note: '联查窗体参数中已经有参数传递时，此处可忽略',
    when: on('options.linkinto'),
  },
  {
    types: ['refer'],
    label: '联查窗口全屏显示',
    path: 'options.linkfullscreen',
    editor: onOff(),
    when: on('options.linkinto'),
  },
  {
    types: ['refer'],
    label: '窗口宽度',
    path: 'options.linkwidth',
    editor: text(),
    placeholder: '默认70%',
    when: inWindow,
  },
  {
    types: ['refer'],
    label: '窗口高度',
    path: 'options.linkheight',
    editor: text(),
    placeholder: '默认600px',
    when: inWindow,
  },
  { types: ['refer'], label: '参照对象', path: 'options.refertype', editor: readOnly() },
  { types: ['refer'], label: '参照检查字段', path: 'options.keyfield', editor: text() },
  { types: ['refer'], label: '参照窗口字段', path: 'options.referfield', editor: text() },
  { types: ['refer'], label: '参照回写字段', path: 'options.retfield', editor: text() },
  { types: ['refer'], label: '参照窗口宽度', path: 'options.dialogwidth', editor: text() },
  {
    types: ['refer'],
    label: '参照窗口高度',
    path: 'options.dialogheight',
    editor: text(),
    placeholder: '默认参照form高度',
  },

  // Uploads.
  {
    types: ['upload'],
    label: '文件夹名称',
    path: 'options.atttype',
    editor: text(),
    placeholder: '不填默认系统路径',
  },
  {
    types: ['upload'],
    label: '路由名称',
    path: 'options.route',
    editor: text(),
    placeholder: '不填默认系统路径',
    // Depends on the server and not on the selected control, so it is a plain function that
    // ignores its argument. The server type is asked each time the condition is evaluated;
    // comparing it right here would fix the answer while the module loads, perhaps before the type
    // is known.
    when: () => ServerType() === 'core',
  },
  {
    types: ['upload'],
    label: '显示模式',
    path: 'options.listtype',
    editor: buttons(['picture-card', '卡片'], ['text', '列表'], ['default', '简约']),
  },
  {
    types: ['upload'],
    label: '智能识别',
    path: 'options.ocrtype',
    editor: buttons(['invoice', '发票'], ['ocrcard', '卡证OCR'], ['ocr', '普通OCR'], ['', '无']),
  },
  {
    types: ['upload'],
    label: '发票识别类型',
    path: 'options.invoicetype',
    editor: text(),
    placeholder: '自定义该处识别的发票类型标识',
    when: is('options.ocrtype', 'invoice'),
  },
  {
    types: ['upload'],
    label: '识别证件类型',
    path: 'options.cardtype',
    editor: buttons(
      ['idcard', '身份证'],
      ['bankcard', '银行卡'],
      ['business_license', '营业执照'],
      ['passport', '护照'],
      ['social_security_card', '社保卡'],
      ['household_register', '户口本'],
      ['marriage_certificate', '结婚证'],
      ['divorce_certificate', '离婚证'],
      ['vehicle_license', '行驶证'],
      ['driving_license', '驾驶证'],
      ['vehicle_certificate', '车辆合格证'],
      ['vehicle_registration_certificate', '车辆登记证'],
    ),
    note: '如果使用百度ocr，则需要指定对应的证件类型',
    when: is('options.ocrtype', 'ocrcard'),
  },
  {
    types: ['upload'],
    label: '多文件上传',
    path: 'options.multiple',
    editor: onOff(),
    afterEdit: emptyField,
  },
  {
    types: ['upload'],
    label: '附件排序字段',
    path: 'options.sortfield',
    editor: buttons(['ddate', '上传时间'], ['name', '附件名称']),
    when: on('options.multiple'),
  },
  {
    types: ['upload'],
    label: '排序方式',
    path: 'options.sorttype',
    editor: buttons(['asc', '升序'], ['desc', '降序']),
    when: on('options.multiple'),
  },
  {
    types: ['upload'],
    label: 'Base64存储',
    path: 'options.base64',
    editor: onOff(),
    when: setAndOff('options.multiple'),
  },
  {
    types: ['upload'],
    label: '图片限制大小',
    path: 'options.imgsize',
    editor: number(),
    placeholder: '默认200k',
    when: all(setAndOff('options.multiple'), on('options.base64')),
  },
  { types: ['upload'], label: '必填', path: 'options.notempty', editor: onOff() },
  {
    types: ['upload'],
    label: '*分类编号',
    path: 'options.classcode',
    editor: text(),
    placeholder: '分类编号',
    when: on('options.multiple'),
  },
  {
    types: ['upload'],
    label: '*分类名称',
    path: 'options.classname',
    editor: text(),
    placeholder: '分类名称',
    when: on('options.multiple'),
  },
  { types: ['upload'], label: '图片自动压缩', path: 'options.autocompress', editor: onOff() },
  {
    types: ['upload'],
    label: '压缩级别',
    path: 'options.autocompresslevel',
    editor: buttons(['1', '低'], ['2', '中'], ['3', '高']),
    when: on('options.autocompress'),
  },
  {
    types: ['upload'],
    label: '限定文件类型',
    path: 'options.accept',
    editor: text(),
    placeholder: '.docx,.jpg,.xlsx',
    note: '图片类: image/* 视频: video/*，其他类型使用 .扩展名，如 .docx ,逗号隔开；在移动端安卓机型，设定为image/*会自动调出拍照或相册功能',
  },
  { types: ['upload'], ...copiedField, editor: headField(), when: ofRecord },

  { types: inputTypes, ...display },
  { types: inputTypes, ...verticalAlign },
  ...spacing.map((row) => ({ types: inputTypes, ...row })),
  { types: ['richtext'], label: '高度', path: 'options.height', editor: text() },
  { types: boxes, label: '宽度', path: 'options.width', editor: text() },

  // Default values.
  {
    types: allBut('switch', 'checkbox', 'checkboxgroup', 'date', 'datetime', 'time', 'upload', 'comment'),
    label: '默认值',
    path: 'options.defaultValue',
    editor: select(defaultChoices, { free: true, clearable: true }),
  },
  { types: ['time'], label: '显示类型', path: 'options.timeformat', editor: buttons('HH:mm', 'HH:mm:ss') },
  { types: ['time'], label: '默认值', path: 'options.defaultValue', editor: { kind: 'time' } },
  { types: ['datetime'], label: '默认值', path: 'options.defaultValue', editor: { kind: 'datetime' } },
  {
    types: ['date'],
    label: '默认值',
    path: 'options.defaultValue',
    editor: select(dateDefaults, { free: true }),
  },
  {
    types: checks,
    label: '选中值',
    path: 'options.trueval',
    editor: text(),
    placeholder: '默认true',
    afterTyping: setCkValue('options.trueval'),
  },
  {
    types: checks,
    label: '未选中值',
    path: 'options.falseval',
    editor: text(),
    placeholder: '默认false',
    afterTyping: setCkValue('options.falseval'),
  },
  {
    types: checks,
    label: '默认值',
    path: 'options.defaultValue',
    editor: onOff(),
    when: blank('options.trueval'),
  },
  {
    types: checks,
    label: '默认值',
    path: 'options.defaultValue',
    editor: text(),
    when: filled('options.trueval'),
  },

  // Labels.
  {
    types: ['label'],
    label: '定位方式',
    path: 'position',
    editor: select([
      ['absolute', '绝对'],
      ['relative', '相对'],
    ]),
  },
  { types: ['label'], label: '上边距', path: 'top', editor: text() },
  { types: ['label'], label: '左边距', path: 'left', editor: text() },
  { types: ['label'], label: '右边距', path: 'right', editor: text() },
  {
    types: ['label'],
    label: '水平排列方式',
    path: 'textalign',
    editor: select([
      ['left', '左对齐'],
      ['right', '右对齐'],
      ['center', '居中对齐'],
    ]),
  },
  {
    types: ['label'],
    label: '格式化字符串',
    path: 'options.formatter',
    editor: select(labelFormats),
    when: notEmptyText('field'),
  },
  {
    types: ['label'],
    label: '枚举格式定义',
    path: 'options.enumarr',
    editor: list({
      inputs: [
        { path: 'code', editor: text(), placeholder: '值' },
        { path: 'name', editor: text(), placeholder: '名称' },
      ],
      add: { text: '添加项目', entry: () => ({ code: '', name: '' }) },
    }),
    when: is('options.formatter', 'custome'),
  },
  {
    types: ['label'],
    label: '显示文本',
    path: 'options.displaytext',
    editor: area(5),
    placeholder: '可用html {v}代表绑定值',
    note: '支持表达式定义，可通过formdata访问form窗体变量 比如 单据编号:{{formdata.code}}',
  },
  { types: ['label'], label: '超长截取', path: 'autocut', editor: onOff() },
  { types: ['label'], label: '显示为超链接', path: 'options.blink', editor: onOff() },
  {
    types: ['label'],
    label: '超链接显示类型',
    path: 'options.csstype',
    editor: buttons(...buttonKinds),
    when: on('options.blink'),
  },
  { types: ['label'], label: '字体大小', path: 'fontsize', editor: text(), placeholder: '默认14px' },
  { types: ['label'], label: '字体粗细', path: 'fontweight', editor: number() },
  { types: ['label'], label: '字体颜色', path: 'fontcolor', editor: colour() },

  // Choices and where they come from.
  { types: ['cascader'], label: '数据源:', path: 'options.datasource', editor: requests },
  { types: ['cascader'], label: 'Label字段:', path: 'options.labelname', editor: text() },
  { types: ['cascader'], label: 'Value字段:', path: 'options.valuename', editor: text() },
  { types: ['cascader'], label: '子项集合名称:', path: 'options.childrenname', editor: text() },
  { types: ['cascader'], label: '允许多选', path: 'options.multisel', editor: onOff() },
  { types: ['cascader'], label: '显示折叠', path: 'options.collapse', editor: onOff() },
  { types: ['cascader'], label: '面板显示', path: 'options.ispanel', editor: onOff() },
  { types: groups, label: '项目显示为按钮', path: 'options.asbutton', editor: onOff() },
  { types: groups, label: '子项行内显示', path: 'options.inline', editor: onOff() },
  { types: ['select'], label: '允许自定义项目', path: 'options.bcreate', editor: onOff() },
  {
    types: choices,
    label: '远程数据源',
    path: 'options.bremote',
    editor: onOff(),
    when: any(not(is('type', 'radiogroup')), off('options.browdata')),
  },
  {
    types: ['select'],
    label: '远程下拉项搜索',
    path: 'options.remotesearch',
    editor: onOff(),
    note: '需要在 "远程检索函数" 中定义返回数据项，返回显示对应绑定字段的对象数组',
  },
  {
    types: choices,
    label: '行数据源 [数据绑定容器内部可用]',
    path: 'options.browdata',
    editor: onOff(),
    when: off('options.bremote'),
  },
  ...[
    { label: '数据源字段:', path: 'options.datasourcefield', editor: text() },
    { label: 'Label字段:', path: 'options.labelname', editor: text() },
    { label: 'Value字段:', path: 'options.valuename', editor: text() },
    buttonMargin,
  ].map((row) => ({ types: choices, ...row, when: on('options.browdata') })),
  { types: choices, label: '选择项目', editor: heading() },
  {
    types: choices,
    path: 'options.options',
    editor: list({
      inputs: [
        { path: 'value', editor: text(), placeholder: '值' },
        { path: 'label', editor: text(), placeholder: '名称' },
      ],
      add: { text: '添加项目', entry: () => ({ label: '', value: '' }) },
    }),
    when: all(off('options.bremote'), off('options.browdata')),
  },
  ...[
    { label: '数据源:', path: 'options.datasource', editor: requests },
    { label: 'Label字段:', path: 'options.labelname', editor: text() },
    { label: 'Value字段:', path: 'options.valuename', editor: text() },
  ].map((row) => ({ types: choices, ...row, when: on('options.bremote') })),
  {
    types: groups,
    label: '标记字段',
    path: 'options.badgefield',
    editor: text(),
    placeholder: '右上角标识',
    when: all(on('options.bremote'), on('options.asbutton')),
  },
  {
    types: groups,
    label: '标记显示类型',
    path: 'options.badgetype',
    editor: buttons('primary', 'success', 'warning', 'danger', 'info'),
    when: all(on('options.bremote'), filled('options.badgefield')),
  },
  { types: choices, ...buttonMargin, when: on('options.bremote') },

  { types: boxes, label: '占位字符', path: 'options.placeholder', editor: text() },

  {
    types: ['upload'],
    label: '移动端使用H5附件上传默认',
    path: 'options.h5upload',
    editor: onOff(),
    note: '钉钉、微信、app有效',
  },
  {
    types: ['upload'],
    label: '只允许拍照',
    path: 'options.capture',
    editor: onOff(),
    note: '钉钉、微信、app有效',
    when: off('options.h5upload'),
  },
  { types: ['upload'], label: '图片宽度', path: 'options.width', editor: number() },
  { types: ['upload'], label: '图片高度', path: 'options.height', editor: number() },

  { types: ['text', 'number'], label: '前置内容/图标', path: 'prechar', editor: text() },
  { types: ['text', 'number'], label: '前置显示方式', path: 'predisplay', editor: partKinds },
  { types: ['text', 'number'], label: '后置内容/图标', path: 'endchar', editor: text() },
  { types: ['text', 'number'], label: '后置显示方式', path: 'enddisplay', editor: partKinds },
  { types: ['text'], label: '文本多行显示', path: 'options.multiline', editor: onOff() },
  {
    types: ['text'],
    label: '显示行数',
    path: 'options.rows',
    editor: number(),
    when: on('options.multiline'),
  },
  { types: ['select'], label: '允许多选', path: 'options.multiple', editor: onOff() },
  { types: allBut('comment'), label: '不可用', path: 'options.disabled', editor: onOff() },
  { types: boxes, label: '只读', path: 'options.breadonly', editor: onOff() },
  { types: ['textarea'], label: '自动尺寸', path: 'options.autosize', editor: onOff() },
  { types: allBut('upload', 'comment'), label: '锁定', path: 'options.locked', editor: onOff() },
  { types: allBut('upload', 'comment'), label: '必填', path: 'options.required', editor: onOff() },
  { types: ['text', 'refer'], label: '密文显示', path: 'options.showpwd', editor: onOff() },
  { types: ['textarea'], label: '显示行数', path: 'options.rows', editor: number() },
  { types: ['number'], label: '小数位数', path: 'options.precision', editor: number() },
  { types: ['number'], label: '最大值', path: 'options.max', editor: numeric() },
  { types: ['number'], label: '最小值', path: 'options.min', editor: numeric() },
  { types: ['number'], label: '使用控制按钮', path: 'options.controls', editor: onOff() },
  {
    types: ['number'],
    label: '计数器步长',
    path: 'options.step',
    editor: number(),
    note: '默认1',
    when: on('options.controls'),
  },
]

/** The properties of an input; none for any other type. */
export function inputRows(type: unknown): readonly PanelRow[] {
  // Compares with `some` and not `includes`, since `type` is unknown and need not be one of the
  // names; undefined or a foreign type yields an empty list. The order of `rows` is kept.
  // Conditions are not evaluated here, so one path can come back more than once: 'checkbox' gets
  // both rows for `options.defaultValue`, and whoever looks a row up by path has to expect that.
  // The array is new on each call but its rows are the shared ones, so copy a row before changing
  // it, as `remoteRows` does.
  return rows.filter(({ types }) => types.some((one) => one === type))
}
