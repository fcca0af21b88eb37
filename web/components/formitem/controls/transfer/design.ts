import { defineDesign } from '@/components/designer/core/control-design'
import { copiedField, nameRow } from '@/components/designer/panel/common-rows'
import {
  buttons,
  colour,
  dataSet,
  number,
  onOff,
  readOnly,
  type PanelRow,
} from '@/components/designer/panel/rows'

const rows: readonly PanelRow[] = [
  nameRow,
  { label: '组件ID', path: 'key', editor: readOnly() },
  { label: '标题', path: 'title' },
  { label: '标题颜色', path: 'options.labelcolor', editor: colour() },
  { label: '标题字体大小', path: 'options.labelfontsize', editor: number() },
  { label: '允许筛选', path: 'filterable', editor: onOff() },
  { label: '高度', path: 'height', editor: number() },
  { label: '左列表标题', path: 'titles.0' },
  { label: '右列表标题', path: 'titles.1' },
  {
    label: '列表宽度',
    path: 'widthclass',
    editor: buttons(['', '默认'], ['transfer_md', '中'], ['transfer_lg', '大'], ['transfer_max', '超大']),
  },
  { label: '数据源', path: 'datasource', editor: dataSet(['ajax', 'userdef']) },
  { label: 'Key字段名', path: 'ckey' },
  { label: 'label字段名', path: 'clabel' },
  { label: 'disabled字段名', path: 'cdisabled' },
  copiedField,
]

export const transfer = defineDesign({
  type: 'transfer',
  defaults: {
    title: '穿梭框',
    icon: 'icon iconfont qelu-common-liebiao',
    titles: ['列表1', '列表2'],
    height: 300,
    btntexts: [],
    disabled: false,
    widthclass: '',
    filterable: true,
    defaultValue: [],
    options: { visible: true, labelcolor: '', labelfontsize: 14 },
    cols: [],
  },
  preview: { labelled: true },
  rows: { form: rows },
})
