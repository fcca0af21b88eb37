/*
 * Describes the progress bar to the form designer: defaults, panel rows, preview and the event
 * that formats its text. The defaults take their options from the shared
 * `controlOptions.progress`, and most rows write into those options by their path. The preview
 * draws the `Progress` component itself with 20 as its value.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { boundField, nameRow } from '@/components/designer/panel/common-rows'
import { is, not, setAndOff } from '@/components/designer/panel/conditions'
import { buttons, colour, number, onByDefault, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { sampled } from '../../design/preview'
import Progress from './Progress.vue'

/**
 * Two rows depend on other options: with the type `line` the panel offers the stroke width but no
 * `options.width`, which is for `circle` and `dashboard`.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '标题', path: 'title' },
  { ...boundField, note: '字段值必须在 0-100 之间' },
  { label: '进度条类型', path: 'options.type', editor: buttons('line', 'circle', 'dashboard') },
  { label: '显示文字', path: 'options.showtext', editor: onByDefault() },
  {
    label: '显示文字内置',
    path: 'options.textinside',
    editor: onOff(),
    when: not(setAndOff('options.showtext')),
  },
  { label: '进度条宽度', path: 'options.strokewidth', editor: number() },
  {
    label: '宽度',
    path: 'options.width',
    editor: number(),
    when: is('options.type', 'circle', 'dashboard'),
  },
  { label: '进度条背景色', path: 'options.color', editor: colour() },
  { label: '路径两端形状', path: 'options.strokelinecap', editor: buttons('butt', 'round', 'square') },
]

export const progress = defineDesign({
  type: 'progress',
  defaults: {
    title: '进度条',
    icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
    textlength: 100,
    options: controlOptions.progress,
  },
  preview: { labelled: true, component: sampled(Progress, () => ({ value: 20 })) },
  rows: { form: rows },
  events: {
    form: [{ key: 'formatevent', label: '内容格式化', title: '节点点击,参数:value,最终返回格式后的值' }],
  },
})
