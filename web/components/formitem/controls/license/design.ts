/*
 * Describes the certificate control to the form designer: a picture with texts placed on it, and a
 * data source that can fill them. The texts are edited as a list whose editor comes from
 * design/items.ts. The chosen settings are checked later by unset in license/index.ts.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow } from '@/components/designer/panel/common-rows'
import { dataSet, list, number, readOnly, type PanelRow } from '@/components/designer/panel/rows'
import { displayItems } from './design/items'

/**
 * The original height and width are shown but cannot be edited; only the display width can be
 * changed by hand. The texts lie in options.options, the same path that index.ts searches for
 * bound entries.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '图片路径', path: 'imgsrc', note: '基于根目录相对路径或http全路径' },
  { label: '原始高度', path: 'options.oriheight', editor: readOnly() },
  { label: '原始宽度', path: 'options.oriwidth', editor: readOnly() },
  { label: '显示宽度', path: 'options.width', editor: number() },
  { label: '显示项目', path: 'options.options', editor: list(displayItems) },
  { label: '数据源:', path: 'datasource', editor: dataSet(['ajax', 'userdef']) },
]

/**
 * Each sample text has bind off, so the empty data source raises no message at first. The first
 * two already carry a field name, which comes into play only when their binding is switched on;
 * until then the fixed text counts.
 */
export const license = defineDesign({
  type: 'license',
  defaults: {
    title: '授权书',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    imgsrc: 'zolva/img/sqstemp.png',
    datasource: '',
    cols: [],
    options: {
      height: 0,
      width: 0,
      oriheight: 0,
      oriwidth: 0,
      options: [
        {
          left: 300,
          top: 380,
          text: '张三',
          size: 20,
          bind: false,
          bold: true,
          black: false,
          field: 'copername',
          color: '#081AA4',
        },
        {
          left: 145,
          top: 427,
          text: '20230101',
          size: 20,
          bind: false,
          bold: false,
          black: false,
          field: 'copercode',
          color: '#0A8C61',
        },
        {
          left: 730,
          top: 1050,
          text: '2023/06/07',
          size: 18,
          bind: false,
          bold: false,
          black: false,
          field: '',
          color: '',
        },
        {
          left: 190,
          top: 470,
          text: 'Korvend',
          size: 20,
          bind: false,
          bold: true,
          black: false,
          field: '',
          color: '#081AA4',
        },
      ],
    },
  },
  rows: { form: rows },
})
