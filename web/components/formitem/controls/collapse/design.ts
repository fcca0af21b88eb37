/*
 * Describes the collapsible panes for the designer, borrowing the new pane and the choice of a
 * pane from the tab panel. Portal pages get three of the form's rows, picked by path.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { mobileHidden, nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import { area, list, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { newPane, paneChoice } from '../tabpanel/design'
import CollapsePreview from './CollapsePreview.vue'

/**
 * Panes are referred to by `name`, which is what `defaultValue` holds, and `heldAt` ties the two
 * together. The last row lists the panes by their `text`.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  mobileHidden,
  { label: '标题样式', path: 'headstyle', editor: area() },
  { label: '控件样式', path: 'style', editor: area() },
  {
    label: '面板集合',
    path: 'cols',
    editor: list({
      head: {},
      inputs: [
        { label: '标题', path: 'text' },
        { label: '名称', path: 'name', heldAt: 'defaultValue' },
      ],
      add: { text: '添加新项', entry: newPane },
    }),
  },
  { label: '手风琴模式', path: 'accordion', editor: onOff() },
  { label: '默认tab页', path: 'defaultValue', editor: paneChoice('text') },
]

/**
 * Names in `cols` have to differ, since the default finds its pane by name.
 */
export const collapse = defineDesign({
  type: 'collapse',
  defaults: {
    title: '折叠面板',
    icon: 'icon iconfont qelu-common-liebiao',
    accordion: false,
    defaultValue: '',
    cols: [
      { name: 'item1', text: '项目1', items: [] },
      { name: 'item2', text: '项目2', items: [] },
    ],
  },
  preview: { component: CollapsePreview },
  rows: { form: rows, portal: rowsAt(rows, 'cols', 'accordion', 'defaultValue') },
})
