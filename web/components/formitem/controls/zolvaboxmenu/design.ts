/*
 * Describes a menu of icon boxes to the designers, in two forms that share their look, their
 * starting sizes and many of their rows. The entries are either typed into the panel or read from
 * a data set, and the switch `options.bremote` decides which of these two groups of rows is shown.
 * The second form takes rows from the first by path, so a change to one of those reaches both.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  colourCollection,
  fixedName,
  nameRow,
  rowsAt,
  titleRow,
} from '@/components/designer/panel/common-rows'
import { not, on } from '@/components/designer/panel/conditions'
import {
  action,
  colour,
  dataSet,
  list,
  number,
  onOff,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'
import { openIconPage } from '@/components/designer/panel/icon-page'

/**
 * Rows about the data set wait for this condition and the typed entries for its opposite, so the
 * panel shows one source at a time.
 */
const isRemote = on('options.bremote')

/**
 * `entry` is a function, so each added item is a new object and editing one leaves the others
 * alone.
 */
const entryRows: readonly PanelRow[] = [
  { label: '显示项目', editor: action('图标查看', openIconPage), when: not(isRemote) },
  {
    path: 'options.options',
    editor: list({
      inputs: [
        { path: 'icon', placeholder: '图标' },
        { path: 'label', placeholder: '标题' },
        { path: 'color', editor: colour() },
      ],
      add: { text: '添加项目', entry: () => ({ label: '标题', icon: '', color: 'skyblue' }) },
    }),
    when: not(isRemote),
  },
]

/**
 * Other lists refer to these rows by path. If 'options.paddingtop' were renamed here alone, the
 * portal's filter would no longer match and the row would appear there.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  titleRow,
  { label: '图标大小', path: 'options.iconsize', placeholder: '默认30px' },
  { label: '边框弧度', path: 'options.radius', editor: number(), placeholder: '默认50' },
  { label: '字体大小', path: 'options.fontsize', editor: number() },
  { label: '文字上边距', path: 'options.paddingtop', placeholder: '默认5px' },
  { label: '元素占用栅格数', path: 'options.span', editor: number() },
  { label: '元素宽度', path: 'options.itemwidth', editor: number() },
  { label: '元素高度', path: 'options.itemheight', editor: number() },
  { label: '元素边距', path: 'options.itemmargin' },
  { label: '远程数据源', path: 'options.bremote', editor: onOff() },
  { label: '数据源', path: 'options.datasource', editor: dataSet(['ajax', 'userdef']), when: isRemote },
  { label: '显示文本字段名', path: 'options.labelfield', when: isRemote },
  { label: '显示图标字段名', path: 'options.iconfield', when: isRemote },
  { label: '显示颜色字段名', path: 'options.colorfield', when: isRemote },
  { ...colourCollection, when: isRemote },
  ...entryRows,
]

/** The second form of the menu, in older designs, has fewer settings. */
const secondRows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  ...rowsAt(rows, 'options.fontsize', 'options.span', 'options.itemwidth', 'options.itemheight'),
  colourCollection,
  ...rowsAt(
    rows,
    'options.bremote',
    'options.datasource',
    'options.labelfield',
    'options.iconfield',
    'options.colorfield',
  ),
  ...entryRows,
]

const events: readonly EventRow[] = [
  { key: 'clickevent', label: '节点点击事件', title: '点击事件,参数:data' },
]

const look = {
  title: '宫格导航',
  icon: 'icon iconfont qelu-common-shouye-yulixiang',
}

/**
 * Both forms start from these sizes; the first adds a radius, an icon size and a margin in a copy
 * of its own.
 */
const options = { fontsize: 12, itemwidth: 80, itemheight: 80, span: 6 }

/**
 * The portal's `defaults` replace the form's whole, so `radius`, `iconsize` and `itemmargin` start
 * unset there. The screen variant changes the preview alone and therefore keeps the form's
 * defaults.
 */
export const zolvaboxmenu = defineDesign({
  type: 'zolvaboxmenu',
  defaults: {
    ...look,
    options: { ...options, radius: 50, iconsize: '30px', itemmargin: '' },
  },
  variants: {
    portal: { defaults: { ...look, options }, preview: { labelled: true } },
    screen: { preview: { labelled: true } },
  },
  rows: { form: rows, portal: rows.filter(({ path }) => path !== 'options.paddingtop') },
  events: { form: events, portal: events },
})

/** No palette offers it. */
export const zolvaboxmenu1 = defineDesign({
  type: 'zolvaboxmenu1',
  defaults: { ...look, options },
  preview: { labelled: true },
  rows: { portal: secondRows },
})
