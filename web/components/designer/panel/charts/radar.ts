/*
 * Lists what can be set for a radar chart: its axes, shape, background colours, fill and legend
 * margin. Both lists store objects, even where an entry is just a colour, because each input
 * writes to a key inside its entry.
 */
import { buttons, colour, list, number, type PanelRow } from '../rows'

/**
 * A new axis has no `color` until one is picked, while a new background colour starts as blue.
 */
export const radarRows: readonly PanelRow[] = [
  {
    label: '显示序列',
    path: 'options.indicator',
    editor: list({
      stacked: true,
      inputs: [
        { path: 'title', placeholder: '标题' },
        { label: '序列颜色', path: 'color', editor: colour() },
        { path: 'field', placeholder: '值字段名' },
        { path: 'max', editor: number(), placeholder: '最大值' },
      ],
      add: { text: '添加序列', entry: () => ({ title: '', field: '', max: 0 }) },
    }),
  },
  {
    label: '显示类型',
    path: 'options.shap',
    editor: buttons(['polygon', '多边形'], ['circle', '圆形']),
  },
  {
    label: '背景区域颜色',
    path: 'options.areacolor',
    editor: list({
      inputs: [{ path: 'color', editor: colour() }],
      add: { text: '添加颜色', entry: () => ({ color: 'blue' }) },
      fixed: true,
    }),
  },
  { label: '数据区域填充色', path: 'options.datacolor', editor: colour() },
  { label: '图例下边距', path: 'options.legendbottom', editor: number() },
]
