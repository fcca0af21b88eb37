/*
 * Describes the card menu to the designer: what a new one starts with, which properties the panel
 * offers and which scripts can be written for it. Forms and portal pages share the same rows and
 * events, so a change here reaches both.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { anyDataSet, display, nameRow, plainSpacing } from '@/components/designer/panel/common-rows'
import { not, on } from '@/components/designer/panel/conditions'
import { area, colour, list, onOff, type EventRow, type PanelRow } from '@/components/designer/panel/rows'

/**
 * The switch containerbind decides where the heading comes from: while it is on, the row for
 * menutitlefield shows, otherwise the row for title. An added icon button gets its entry from a
 * function, so no two buttons share one object.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '容器绑定', path: 'containerbind', editor: onOff() },
  { label: '标题', path: 'title', when: not(on('containerbind')) },
  { label: '标题字段', path: 'menutitlefield', when: on('containerbind') },
  { label: '标题图标', path: 'titleicon' },
  { label: '宽度', path: 'width', placeholder: '默认100%' },
  { label: '数据源', path: 'datasource', editor: anyDataSet() },
  { label: '标题字段', path: 'titlefield' },
  { label: '值字段', path: 'valuefield' },
  { label: '栏目样式', path: 'itemstyle', editor: area() },
  {
    label: '右侧边图标',
    path: 'iconbtns',
    editor: list({
      inputs: [
        { path: 'name', placeholder: '按钮名称' },
        { path: 'icon', placeholder: '图标名称' },
      ],
      add: { text: '添加图标', entry: () => ({ name: '', icon: '' }) },
    }),
  },
  { label: '上边框颜色', path: 'topcolor', editor: colour({ opacity: true }) },
  ...plainSpacing,
  display,
]

/**
 * The keys are the same as in cardMenuEvents, which says what each script is called with. A key
 * renamed in one place alone would no longer match the other.
 */
const events: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件', title: '栏目点击事件,参数item,itemdata [数据绑定容器内有效]' },
  {
    key: 'iconclickevent',
    label: '图标点击事件',
    title: '图标点击事件,参数name,item,itemdata [数据绑定容器内有效]',
  },
  { key: 'rowfilterevent', label: '行过滤事件(容器绑定中有效)', title: '行过滤事件,item(当前行数据)' },
]

export const cardmenu = defineDesign({
  type: 'cardmenu',
  defaults: {
    title: '卡片菜单',
    icon: 'icon iconfont qelu-common-icon_wangye',
    titlefield: 'title',
    valuefield: 'code',
    iconbtns: [],
    clickevent: '',
    topcolor: '',
    options: {},
  },
  preview: { frame: 'grid' },
  rows: { form: rows, portal: rows },
  events: { form: events, portal: events },
})
