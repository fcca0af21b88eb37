/*
 * Describes the reference field to the designer: a box whose value is looked up in another list
 * and which takes further fields over from the row found. The panel rows are built from groups for
 * looking up, opening the list, linking to the record and pairing fields. Forms get all the
 * groups, while portal pages and big screens get fewer. Conditions on the rows hide settings that
 * have no effect beside others.
 */
import { controlOptions, without } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { eventsAt, labelClickEvent } from '@/components/designer/panel/common-rows'
import { all, filled, is, not, off, on } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  onOff,
  own,
  readOnly,
  type EventRow,
  type PanelRow,
  type RowAction,
  type Target,
} from '@/components/designer/panel/rows'
import { namesRow } from '@/components/designer/panel/refer-pairs/pairs'
import ReferPairs from '@/components/designer/panel/refer-pairs/ReferPairs.vue'
import ReferPreview from './ReferPreview.vue'
import { inputGroups, inputRows, password, statesWith, textLength } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

/**
 * The button beside a row that names a form. Two rows use it: the form to pick from and the form
 * that shows the record.
 */
const pickReferForm: RowAction = {
  text: '参照窗体选择',
  icon: 'el-icon-search',
  // A control without options gets an empty object first, and that object stays on the target.
  // Without the assignment the panel would write its choice into an object that belongs to
  // nothing.
  run(target, panel) {
    panel.openReferFormList((target.options ??= {}) as Target)
  },
}

/** Whether it looks up by itself, and checks what is typed. */
const lookingUp: readonly PanelRow[] = [
  { label: '自动参照', path: 'options.autorefer', editor: onOff() },
  { label: '参照检查', path: 'options.autocheck', editor: onOff() },
]

/** How the list opens that the user picks from. */
const opening: readonly PanelRow[] = [
  { label: '允许多选', path: 'options.multisel', editor: onOff(), when: off('options.autocheck') },
  { label: '下拉式参照', path: 'options.droprefer', editor: onOff() },
  {
    label: '下拉显示模板',
    path: 'options.droptemplate',
    editor: area(3),
    placeholder: '如：名称:{{cname}} 编号:{{ccode}},必须通过 {{参照窗口字段名}} 来绑定字段',
    when: on('options.droprefer'),
  },
  {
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
    label: '侧边栏大小',
    path: 'options.drawersize',
    placeholder: '默认50%',
    note: '百分比或具体尺寸，如50%或者500px',
    when: all(off('options.droprefer'), filled('options.opentype'), not(is('options.opentype', 'dialog'))),
  },
]

/**
 * Stands apart from the groups because forms put it between `opening` and `linking`, while the
 * pages put it between `lookingUp` and `lookedUp`.
 */
const referForm: PanelRow = { label: '参照窗体', path: 'options.referformid', beside: pickReferForm }

const linksInto = on('options.linkinto')
/**
 * A size has a meaning only for a window that doesn't fill the screen. With `linkinto` on and
 * `linkfullscreen` off, width and height are offered; switching either one over hides both.
 */
const inWindow = all(linksInto, off('options.linkfullscreen'))

/** The form that shows the record behind the value. */
const linking: readonly PanelRow[] = [
  { label: '联查穿透', path: 'options.linkinto', editor: onOff() },
  { label: '参照联查窗体', path: 'options.referviewformid', beside: pickReferForm, when: linksInto },
  {
    label: '联查窗体参数(formpara)',
    path: 'options.linkpara',
    editor: area(3),
    note: '联查窗体打开时的formpara参数，格式：{参数:值},可以通过_this.form获取窗体数据',
    when: linksInto,
  },
  {
    label: '参照关联字段',
    path: 'options.reflinkfield',
    note: '联查窗体参数中已经有参数传递时，此处可忽略',
    when: linksInto,
  },
  { label: '联查窗口全屏显示', path: 'options.linkfullscreen', editor: onOff(), when: linksInto },
  { label: '窗口宽度', path: 'options.linkwidth', placeholder: '默认70%', when: inWindow },
  { label: '窗口高度', path: 'options.linkheight', placeholder: '默认600px', when: inWindow },
]

/** What is looked up and taken over, and how wide the list is. */
const lookedUp: readonly PanelRow[] = [
  { label: '参照对象', path: 'options.refertype', editor: readOnly() },
  { label: '参照检查字段', path: 'options.keyfield' },
  { label: '对应字段', path: 'options', editor: own(ReferPairs) },
  namesRow('参照窗口字段', 'options.referfield'),
  namesRow('参照回写字段', 'options.retfield'),
  { label: '参照窗口宽度', path: 'options.dialogwidth', placeholder: '如 60% 或 800px' },
]
/**
 * Kept out of `lookedUp` because big screens go without it, though they have the other rows of
 * that group.
 */
const dialogHeight: PanelRow = {
  label: '参照窗口高度',
  path: 'options.dialogheight',
  placeholder: '默认参照form高度',
}

/**
 * The same states for forms, portal pages and screens, with the password row added at the end.
 */
const states = [...statesWith(), password]

/**
 * The keys are those of `referEvents`, which says how each script is called; an event renamed here
 * has to be renamed there.
 */
const events: readonly EventRow[] = [
  labelClickEvent,
  {
    key: 'clickevent',
    label: '按钮点击事件',
    title: '按钮点击,参数:referinfo,通过console.log(referinfo)查看结构',
  },
  {
    key: 'beforerefer',
    label: '参照前事件',
    title:
      '参照前,参数:refertype,fieldname 返回值方式:1 return false 禁止参照; 2 return {filter:查询条件,para:{参数1:值,参数2:值} } para用法:参照窗体通过this.form.formpara.userpara获取',
  },
  { key: 'afterrefer', label: '参照后事件', title: '参照后,参数:refertype,fieldname' },
]

/**
 * Pages leave out the click on the label and keep the three events of the reference itself.
 */
const pageEvents = eventsAt(events, 'clickevent', 'beforerefer', 'afterrefer')

/**
 * Used both for forms and as the base of the page variants.
 */
const defaults = {
  title: '参照框',
  icon: 'icon iconfont qelu-common-icon_rukou',
  textlength: 100,
  field: '',
  btnclick: '',
  options: controlOptions.refer,
}

/**
 * The page variants drop `opentype` from the options, in line with the page panels, which leave
 * out the whole `opening` group. Each panel keeps the common binding rows by spreading them first,
 * since a group given here stands in for the common one.
 */
export const refer = defineDesign({
  type: 'refer',
  defaults,
  variants: pageInput(defaults, without(controlOptions.refer, 'opentype'), {
    textlength: 100,
    btnclick: '',
  }),
  preview: { labelled: true, component: ReferPreview },
  rows: {
    form: inputRows('form', {
      title: [...inputGroups.form.title, textLength],
      binding: [
        ...inputGroups.form.binding,
        { label: '强制刷新', path: 'options.forcerefresh', editor: onOff() },
        ...lookingUp,
        ...opening,
        referForm,
        ...linking,
        ...lookedUp,
        dialogHeight,
      ],
      states,
    }),
    portal: inputRows('portal', {
      binding: [...inputGroups.portal.binding, ...lookingUp, referForm, ...lookedUp, dialogHeight],
      states,
    }),
    screen: inputRows('screen', {
      binding: [...inputGroups.screen.binding, ...lookingUp, referForm, ...lookedUp],
      states,
    }),
  },
  events: { form: events, portal: pageEvents, screen: pageEvents },
})
