import { freeNumber } from '@common/control-names'
import { textOf } from '@/lib/format/text'
import { defineDesign } from '@/components/designer/core/control-design'
import { mobileHidden, nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import {
  buttons,
  buttonsOf,
  colour,
  list,
  number,
  onOff,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import TabPanelPreview from './TabPanelPreview.vue'

const space = '2px 5px 2px 5px'

const entriesOf = (value: unknown) => (Array.isArray(value) ? (value as Target[]) : [])

/** A new tab, or panel. Its name is its own: it tells which one is open. */
export function newPane(panes: readonly Target[]): Target {
  const names = new Set(panes.map(({ name }) => name))
  const number = freeNumber(panes.length, (each) => names.has(`pan_${each}`))
  return { label: '新建标签', visible: true, name: `pan_${number}`, items: [] }
}

/** Picks the pane that is open at first, by the caption that it has under `caption`. */
export const paneChoice = (caption: 'label' | 'text') =>
  buttonsOf(({ cols }) => entriesOf(cols).map((pane) => [pane.name, textOf(pane[caption])]))

const rows: readonly PanelRow[] = [
  nameRow,
  mobileHidden,
  {
    label: '首次点击标签刷新内容',
    path: 'tabclickautosize',
    editor: onOff(),
    note: '非当前标签加载内容时，可能显示尺寸计算错误',
  },
  { label: '外边距(Margin)', path: 'margin', placeholder: space },
  { label: '内边距(padding)', path: 'padding', placeholder: space },
  { label: '外边距-移动端(Margin)', path: 'margin1', placeholder: space },
  { label: '内边距-移动端(padding)', path: 'padding1', placeholder: space },
  {
    label: '页签集合',
    path: 'cols',
    editor: list({
      head: {},
      inputs: [
        { label: '标题', path: 'label' },
        { label: '名称', path: 'name', heldAt: 'value' },
      ],
      add: { text: '添加新页', entry: newPane },
    }),
  },
  { label: '页签字体颜色', path: 'titlecolor', editor: colour({ opacity: true }) },
  { label: '背景色', path: 'bgcolor', editor: colour({ opacity: true }), note: '默认 #ffffff' },
  { label: '页签字体粗细', path: 'titlefontweight', editor: number(), placeholder: '400' },
  { label: '页签字体大小', path: 'titlefontsize' },
  {
    label: '风格类型',
    path: 'tabtype',
    editor: buttons(['card', '无边框卡片'], ['border-card', '带边框卡片'], ['', '极简']),
  },
  { label: '标签自动宽度', path: 'stretch', editor: onOff() },
  { label: '选项卡位置', path: 'tabPosition', editor: buttons('top', 'right', 'bottom', 'left') },
  { label: '自动高度(页面容器中有效)', path: 'autoheight', editor: onOff() },
  { label: '默认tab页', path: 'value', editor: paneChoice('label') },
]

const portalRows: readonly PanelRow[] = [
  ...rowsAt(rows, 'cols'),
  {
    label: '风格类型',
    path: 'tabtype',
    editor: buttons('card', 'border-card', ['—', '无']),
  },
  ...rowsAt(rows, 'stretch', 'tabPosition', 'value'),
]

const events = [{ key: 'clickevent', label: 'tab点击事件', title: '点击事件,参数:tab' }]

const defaults = {
  title: '多页签',
  icon: 'icon iconfont qelu-common-xinwenzixun-xianxing',
  tabtype: 'card',
  tabPosition: 'top',
}

export const tabpanel = defineDesign({
  type: 'tabpanel',
  defaults: {
    ...defaults,
    bgcolor: '#ffffff',
    bodystyle: '',
    value: 'pan_1',
    margin: '',
    padding: '0 20px',
    cols: [{ label: '标签1', name: 'pan_1', visible: true, items: [] }],
  },
  preview: { component: TabPanelPreview },
  variants: {
    portal: { defaults: { ...defaults, value: '', cols: [{ label: '标签1', name: 'pan_1', items: [] }] } },
  },
  rows: { form: rows, portal: portalRows },
  events: { form: events, portal: events },
})
