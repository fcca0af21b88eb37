import { defineDesign } from '@/components/designer/core/control-design'
import { off, on } from '@/components/designer/panel/conditions'
import { area, buttons, text, type EventRow, type PanelRow } from '@/components/designer/panel/rows'
import LabelPreview from './LabelPreview.vue'
import { portalInput } from '../../design/portal-input'
import { binding, contentField, placing, position } from '../gauges/design'

const clickEvent: EventRow = {
  key: 'clickevent',
  label: '点击事件',
  title: '超链接点击,参数:itemdata(绑定容器中有效)',
  when: on('options.blink'),
}

const defaults = {
  type: 'label',
  title: '文本',
  icon: 'icon iconfont qelu-common-xingzhuang-wenzi',
  name: '',
  visible: true,
  field: '',
  textalign: 'left',
  options: {
    labelcolor: '',
    labelfontsize: '14',
    defaultValue: '',
    locked: false,
    customClass: '',
    enumarr: [],
  },
}

const screenRows: readonly PanelRow[] = [
  { label: '宽度', path: 'width', editor: text() },
  position,
  ...binding(contentField),
  { label: '格式化', path: 'formatter', editor: text(), note: '{value}代表值，如 {value}%' },
  {
    label: '对齐方式',
    path: 'textalign',
    editor: buttons(['left', '居左'], ['center', '居中'], ['right', '居右']),
  },
  { label: '内容', path: 'text', editor: area(), when: off('isbind') },
  ...placing({ weight: true }),
]

const screenDefaults = {
  type: 'label',
  title: '文本',
  text: '文本内容',
  fontcolor: '#fff',
  width: '100%',
  position: 'relative',
  left: '',
  top: '',
  right: '',
  fontsize: '',
  colors: 'green,skyblue,orange',
}

export const label = defineDesign({
  type: 'label',
  defaults,
  variants: {
    ...portalInput(
      defaults,
      { labelfontsize: '14', defaultValue: 'This is a text', locked: false, customClass: '' },
      { textalign: 'left' },
    ),
    screen: { defaults: screenDefaults, preview: { frame: 'grid', raised: true } },
  },
  preview: { component: LabelPreview },
  rows: { screen: screenRows },
  events: {
    form: [clickEvent],
    portal: [clickEvent],
    screen: [{ key: 'clickevent', label: '点击事件', title: '点击点击,参数:config' }],
  },
})
