/*
 * Describes the carousel to the designer, with a separate list of properties for forms, portal
 * pages and big screens. The form's list is the fullest, and the other two pick rows from it by
 * path and add their own editor for the collection of pictures. In each list the pictures are
 * either typed in or loaded from a data set, as options.fromdatasource says.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, nameRow, rowsAt, titleRow } from '@/components/designer/panel/common-rows'
import { all, is, not, on } from '@/components/designer/panel/conditions'
import {
  buttons,
  colour,
  dataSet,
  list,
  number,
  onByDefault,
  onOff,
  select,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'

/**
 * Holds unless isbind is true, so a new carousel, whose defaults have no isbind, counts as free.
 */
const isFree = not(is('isbind', true))
/**
 * The rows for the data set and its fields need both: a carousel that is free and the switch for
 * loading turned on. The picture list takes the opposite state of that switch, so the two never
 * show together.
 */
const hasDataSet = all(isFree, on('options.fromdatasource'))

/**
 * Shared by the picture lists of all three designers; the entry comes from a function, so each
 * added picture is an object of its own.
 */
const addPicture = { text: '添加项目', entry: () => ({ label: '', value: '' }) }

/**
 * The other designers look rows up here by path, so a path changed here has to be changed in
 * motion and in their lists too.
 */
const rows: readonly PanelRow[] = [
  titleRow,
  nameRow,
  { label: '高度', path: 'options.height' },
  { label: '自动播放', path: 'options.autoplay', editor: onByDefault() },
  { label: '切换间隔(毫秒)', path: 'options.interval', editor: number() },
  { label: '指示器位置', path: 'options.indicatorposition', editor: select(['outside', 'none']) },
  { label: '箭头显示时机', path: 'options.arrow', editor: select(['always', 'hover', 'never']) },
  { label: '走马灯类型', path: 'options.type', editor: select(['card', ['', '默认']]) },
  { label: '走马灯展示方向', path: 'options.direction', editor: select(['horizontal', 'vertical']) },
  { label: '循环显示', path: 'options.loop', editor: onByDefault() },
  { label: '字体颜色', path: 'options.textcolor', editor: colour({ opacity: true }) },
  {
    label: '文本对齐方式',
    path: 'options.textalign',
    editor: buttons(['left', '左'], ['center', '中'], ['right', '右']),
  },
  { label: '文本位置', path: 'options.textposition', editor: buttons(['top', '上'], ['bottom', '下']) },
  { label: '从数据源加载', path: 'options.fromdatasource', editor: onOff(), when: isFree },
  { label: '数据源', path: 'options.datasource', editor: dataSet(), when: hasDataSet },
  { label: '图片字段', path: 'options.field', when: hasDataSet },
  { label: '图片说明字段', path: 'options.desfield', when: hasDataSet },
  {
    label: '图片集合(基于根目录的相对路径)',
    path: 'options.options',
    editor: list({
      inputs: [{ path: 'imgurl' }, { path: 'imgtext', placeholder: '说明' }],
      add: addPicture,
    }),
    when: all(isFree, not(on('options.fromdatasource'))),
  },
]

/** How the pictures follow each other, on portal pages as on screens. */
const motion = [
  'options.height',
  'options.autoplay',
  'options.interval',
  'options.indicatorposition',
  'options.arrow',
  'options.type',
  'options.direction',
  'options.loop',
]

/**
 * Portal pages fix the name and leave the picture list out of the picked rows, because they define
 * it again with a placeholder for the address and a note on what it is relative to.
 */
const portalRows: readonly PanelRow[] = [
  titleRow,
  fixedName,
  ...rowsAt(
    rows,
    ...motion,
    'options.textcolor',
    'options.textalign',
    'options.textposition',
    'options.fromdatasource',
    'options.datasource',
    'options.field',
    'options.desfield',
  ),
  {
    label: '图片集合',
    path: 'options.options',
    editor: list({
      inputs: [
        { path: 'imgurl', placeholder: '图片地址' },
        { path: 'imgtext', placeholder: '说明' },
      ],
      add: addPicture,
    }),
    note: '相对于平台根目录地址',
    when: all(isFree, not(on('options.fromdatasource'))),
  },
]

/**
 * Big screens offer neither text settings nor a field for descriptions, so their picture list asks
 * for the address alone.
 */
const screenRows: readonly PanelRow[] = [
  titleRow,
  ...rowsAt(rows, ...motion, 'options.fromdatasource', 'options.datasource', 'options.field'),
  {
    label: '图片集合',
    path: 'options.options',
    editor: list({
      inputs: [{ path: 'imgurl' }],
      add: addPicture,
    }),
    note: '图片路径:1本地图片 直接写平台根目录下的相对路径； 2 网络图片 直接写图片完整http地址',
    when: not(on('options.fromdatasource')),
  },
]

const events: readonly EventRow[] = [{ key: 'clickevent', label: '点击事件', title: '点击事件,参数:item' }]

/**
 * A new carousel starts with typed pictures, as fromdatasource is false, and an empty list of
 * them. The interval counts in milliseconds: 3000 changes the picture every three seconds.
 */
const options = {
  options: [],
  width: '100px',
  height: '200px',
  datasource: '',
  autoplay: true,
  interval: 3000,
  indicatorposition: 'outside',
  arrow: 'hover',
  type: '',
  loop: true,
  direction: 'horizontal',
  fromdatasource: false,
}

/**
 * Given to both variants below; as const keeps 'grid' a literal type instead of widening it to
 * string.
 */
const onPages = { preview: { frame: 'grid' } } as const

/**
 * The labelled preview is the general one, which the portal and screen variants replace by a grid
 * frame. Only forms and portal pages are given the click event.
 */
export const carousel = defineDesign({
  type: 'carousel',
  defaults: {
    title: '走马灯',
    icon: 'icon iconfont qelu-common-guochengjiankong-duopingxianshi',
    field: '',
    options,
  },
  variants: { portal: onPages, screen: onPages },
  preview: { labelled: true },
  rows: { form: rows, portal: portalRows, screen: screenRows },
  events: { form: events, portal: events },
})
