/*
 * Describes how a calendar is set up in the designer: the property rows, the script rows and the
 * starting values, once for forms and once for portals. The form's list is the full one, and the
 * portal's picks rows out of it by path through `rowsAt`, so a change to a shared row shows in
 * both. Conditions such as `isTimeline` tie a row to the value of another setting. `defineDesign`
 * joins the lists at the end.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import { filled, is, on } from '@/components/designer/panel/conditions'
import {
  buttons,
  dataSet,
  heading,
  list,
  number,
  onOff,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'
import { eventExample, rowTemplate } from '@/components/designer/panel/row-template'

/**
 * The calendar's own data source and that of the left column take the same two kinds.
 */
const eventSets = ['userdef', 'ajax'] as const
/** The views with a column of resources on the left. */
const isTimeline = is(
  'defview',
  'resourceTimeline',
  'resourceTimelineWeek',
  'resourceTimelineMonth',
  'resourceTimelineYear',
)

/**
 * These go into the form's list only; the portal has a single `labelfield` row in their place. The
 * row for `expanded` hangs on `childname` being filled and not on the view, while `areawidth` has
 * no condition at all.
 */
const resourceRows: readonly PanelRow[] = [
  { label: '左侧区域宽度', path: 'areawidth', placeholder: '默认30%' },
  {
    label: '左侧列数据源',
    path: 'resdatasource',
    editor: dataSet(eventSets, { free: false, clearable: true }),
    when: isTimeline,
  },
  {
    label: '左侧列显示字段',
    path: 'areafields',
    editor: list({
      inputs: [
        { path: 'field', placeholder: '字段' },
        { path: 'title', placeholder: '列名' },
        { path: 'width', placeholder: '宽度' },
      ],
      add: { text: '添加项目', entry: () => ({ field: '', title: '', width: '' }) },
    }),
    when: isTimeline,
  },
  { label: '左侧显示项目编号字段', path: 'labelfieldid', when: isTimeline },
  { label: '右侧显示项目编号字段', path: 'labelfieldid1', when: isTimeline },
  { label: '左侧子项名称字段(多级结构数据源)', path: 'childname', when: isTimeline },
  { label: '默认多级展开显示', path: 'expanded', editor: onOff(), when: filled('childname') },
]

/**
 * A heading has no path, so `rowsAt` can't fetch it from the form's list. Both lists name this
 * constant instead.
 */
const dataHeading: PanelRow = { label: '数据源及字段', editor: heading() }

/**
 * The paths serve twice: as the place of the setting in the design, and as the keys by which the
 * portal's list picks its rows. Renaming a path here means renaming it there as well.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '高度', path: 'height', editor: number() },
  { label: '宽度', path: 'width', editor: number(), placeholder: '默认 100%' },
  { label: '不显示边框线', path: 'noborder', editor: onOff() },
  { label: '月视图', path: 'monthview', editor: onOff() },
  { label: '周视图', path: 'weekview', editor: onOff() },
  { label: '天视图', path: 'dayview', editor: onOff() },
  {
    label: '默认视图',
    path: 'defview',
    editor: buttons(
      ['resourceTimeline', '时间序列(天)'],
      ['resourceTimelineWeek', '时间序列(周)'],
      ['resourceTimelineMonth', '时间序列(月)'],
      ['resourceTimelineYear', '时间序列(年)'],
      ['dayGridMonth', '月视图'],
      ['dayGridWeek', '周视图(天)'],
      ['timeGridWeek', '周视图(时间)'],
      ['timeGridDay', '天视图'],
    ),
  },
  {
    label: '自定义事件浮动窗口内容',
    path: 'defeventpop',
    editor: onOff(),
    note: '鼠标滑过事件时的弹窗内容',
  },
  {
    label: '事件浮窗显示模板定义',
    path: 'eventtemplate',
    editor: rowTemplate('eventtemplate', eventExample),
    when: on('defeventpop'),
  },
  { label: '允许事件拖动', path: 'alloweventmove', editor: onOff() },
  { label: '允许拖动修改事件区间', path: 'alloweventresize', editor: onOff() },
  { label: '隐藏工具栏', path: 'hidetool', editor: onOff() },
  { label: '显示事件的时间', path: 'displayeventtime', editor: onOff() },
  dataHeading,
  { label: '数据源名称', path: 'datasource', editor: dataSet(eventSets) },
  ...resourceRows,
  { label: '事件ID字段', path: 'idfield', note: '事件主键' },
  { label: '开始日期字段', path: 'startfield' },
  { label: '结束日期字段', path: 'endfield' },
  { label: '事件标题字段', path: 'titlefield' },
  { label: '通用颜色字段', path: 'colorfield', note: '包括背景色、边框颜色同时生效' },
  { label: '背景颜色字段', path: 'bgcolorfield' },
  { label: '边框颜色字段', path: 'bordercolorfield' },
  { label: '字体颜色字段', path: 'textcolorfield' },
]

/**
 * The width is written anew because the form's row promises a default of 100% in its placeholder.
 * Settings that aren't picked, such as `noborder`, `defeventpop` and `alloweventresize`, can't be
 * set in a portal.
 */
const portalRows: readonly PanelRow[] = [
  fixedName,
  ...rowsAt(rows, 'height'),
  { label: '宽度', path: 'width', editor: number() },
  ...rowsAt(
    rows,
    'monthview',
    'weekview',
    'dayview',
    'defview',
    'alloweventmove',
    'hidetool',
    'displayeventtime',
  ),
  dataHeading,
  ...rowsAt(rows, 'datasource'),
  { label: '左侧列显示字段', path: 'labelfield', note: '左侧显示项目' },
  ...rowsAt(
    rows,
    'idfield',
    'startfield',
    'endfield',
    'titlefield',
    'colorfield',
    'bgcolorfield',
    'bordercolorfield',
    'textcolorfield',
  ),
]

/**
 * The keys are the same six as in `calendarEvents`, which gives each script its method and
 * parameters. A key has to be changed in both places.
 */
const events: readonly EventRow[] = [
  { key: 'selectevent', label: '日期选择事件', title: '日期选择事件,参数:info,data' },
  { key: 'eventclickevent', label: '日程点击事件', title: '日程点击事件,参数:info,data' },
  { key: 'datasetclickevent', label: '视图日期区间变化事件', title: '视图日期区间变化事件,参数:info,data' },
  {
    key: 'eventdragevent',
    label: '日程拖放事件',
    title: '日程拖放事件,参数:info,data, 通过info.revert()还原拖放前状态',
  },
  {
    key: 'eventresize',
    label: '事件的日程区间修改事件',
    title: '日程区间修改事件,参数:info,data, 通过info.revert()还原拖放前状态',
  },
  {
    key: 'periodchange',
    label: '日历视图切换事件',
    title: '日历视图切换事件,参数:dstart(开始日期),dend(截止日期)',
  },
]

/**
 * The portal offers three of the six scripts, and its texts name `info` alone as the parameter.
 */
const portalEvents: readonly EventRow[] = [
  { key: 'selectevent', label: '日期选择事件', title: '日期选择事件,参数:info' },
  { key: 'eventclickevent', label: '日程点击事件', title: '日程点击事件,参数:info' },
  { key: 'eventdragevent', label: '日程拖放事件', title: '日程拖放事件,参数:info' },
]

/**
 * The portal starts with these four values and nothing else; the form adds its own to them.
 * Spreading copies one level deep, so both sets of defaults point to one and the same `cols` array
 * here.
 */
const look = {
  title: '日历',
  icon: 'icon iconfont qelu-common-liebiao',
  defaultValue: '',
  cols: [],
}

/**
 * The starting view `dayGridMonth` is none of the timeline views, so a new calendar doesn't meet
 * `isTimeline`, and the runtime check for missing resource fields has nothing to report until
 * another view is chosen.
 */
export const calendar = defineDesign({
  type: 'calendar',
  defaults: {
    ...look,
    expanded: true,
    options: {},
    usercssname: '',
    datasource: '',
    displayeventtime: false,
    defview: 'dayGridMonth',
    areafields: [],
  },
  variants: { portal: { defaults: look } },
  rows: { form: rows, portal: portalRows },
  events: { form: events, portal: portalEvents },
})
