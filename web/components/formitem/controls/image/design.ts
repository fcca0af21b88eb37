/*
 * Describes the picture control to the designer for forms, portal pages and screens. The form rows
 * are the base: the portal list picks from them by path in another order, and the screen list
 * takes a few and adds its own. Screens also have separate defaults, as their size and address
 * stand at the top level and not under options. The preview draws the real component with a
 * made-up row.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  display,
  distances,
  nameRow,
  position,
  rowsAt,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { not, off, on, onlyWhen } from '@/components/designer/panel/conditions'
import { choosePicture } from '@/components/designer/panel/pictures'
import {
  buttons,
  colour,
  dataSet,
  onOff,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'
import { getLang } from '@/lib/translation'
import { sampled } from '../../design/preview'
import { optionsOf } from '../../item/item'
import Image from './Image.vue'
import type { ImageItem } from './members'

/**
 * The switch between pictures from a data set and a single address; its negation shows the rows of
 * the other kind.
 */
const isRemote = on('options.bremote')

/**
 * Kept apart from the list because the portal rows use it twice with different conditions.
 */
const addressField: PanelRow = {
  label: '图片地址字段',
  path: 'options.field',
  note: '(本地图片只返回相对路径即可)',
}

/**
 * rowsAt finds these rows by path, so a changed path must also be changed in the portal and screen
 * lists. Two rows are about display: options.display arranges picture and text, display the
 * control itself.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '角弧度', path: 'borderradius', placeholder: '例如:10px' },
  position,
  ...distances,
  { label: '远程数据源', path: 'options.bremote', editor: onOff() },
  { label: '数据源', path: 'options.datasource', editor: dataSet(['ajax', 'userdef']), when: isRemote },
  addressField,
  ...onlyWhen(isRemote, [
    { label: '显示文本绑定字段', path: 'options.labelfield' },
    { label: '文本显示位置', path: 'options.position', editor: buttons(['top', '上方'], ['bottom', '下方']) },
    verticalAlign,
    { ...display, label: '元素排列方式', path: 'options.display' },
  ]),
  { label: '图片地址', path: 'options.imgurl', note: '(本地图片只填写相对路径即可)', when: not(isRemote) },
  { label: '宽度', path: 'options.width' },
  { label: '高度', path: 'options.height' },
  { label: '字体大小', path: 'options.fontsize' },
  { label: '字体颜色', path: 'options.fontcolor', editor: colour() },
  { label: '显示放大图片', path: 'options.preview', editor: onOff() },
  display,
  { label: '外边距(Margin)', path: 'options.margin', placeholder: '2px 5px 2px 5px' },
]

/**
 * The address field is listed twice with opposite conditions, so exactly one of the two shows:
 * after the data source when isRemote holds, otherwise right above the fixed address.
 */
const portalRows: readonly PanelRow[] = [
  ...rowsAt(
    rows,
    'name',
    'borderradius',
    'position',
    'top',
    'left',
    'right',
    'options.bremote',
    'options.datasource',
  ),
  { ...addressField, when: isRemote },
  ...rowsAt(rows, 'options.labelfield', 'options.position', 'valign', 'options.display'),
  { ...addressField, when: not(isRemote) },
  ...rowsAt(
    rows,
    'options.imgurl',
    'options.width',
    'options.height',
    'options.fontsize',
    'options.fontcolor',
    'options.preview',
    'display',
    'options.margin',
  ),
]

const events: readonly EventRow[] = [
  { key: 'clickevent', label: '点击事件(需将显示放大图片设为否)', title: '按钮点击，参数row' },
]

/**
 * With the parent's data, urlfield names the field that holds the address; otherwise src holds the
 * address itself. The conditions are opposites, so one of the two rows is always there.
 */
const screenRows: readonly PanelRow[] = [
  { label: '高度', path: 'height' },
  { label: '宽度', path: 'width' },
  ...rowsAt(rows, 'borderradius'),
  { label: '使用父容器数据源', path: 'isbindparent', editor: onOff() },
  { label: '地址字段', path: 'urlfield', when: on('isbindparent') },
  {
    label: '地址',
    path: 'src',
    note: 'zolva/assets/img/ 目录下图片名称或者网络地址',
    beside: choosePicture,
    when: off('isbindparent'),
  },
  ...rowsAt(rows, 'position', 'top', 'left', 'right'),
]

const options = {
  width: '100px',
  height: '100px',
  datasource: '',
  field: '',
  labelfield: '',
  margin: '10px',
  position: 'top',
  fontsize: '14px',
  fontcolor: '',
}

const screenDefaults = {
  title: '图片',
  text: '图片',
  height: '100px',
  width: '100px',
  position: 'relative',
  left: '',
  top: '',
  right: '',
  src: '',
}

/** A sample picture in the size of the design, with a caption where rows have one. */
const preview = sampled(Image, (item: ImageItem) => {
  // Resolved against the base address of the document, so the sample is also found when the
  // application runs below a path.
  const row = { picture: new URL('img/demo.jpg', document.baseURI).href, caption: getLang('默认') }
  return {
    formdata: row,
    remotedata: { samples: [row] },
    // A getter, so each read takes the present design and a changed size shows in the preview at
    // once.
    get config() {
      // Gives the sample's caption field if the design names any label field; an empty one stays
      // empty, and then no caption is drawn.
      const labelfield = optionsOf(item.config).labelfield && 'caption'
      // The overrides come after the spread: size and font stay those of the design, while data
      // set and fields point to the sample. The design itself isn't changed, since both objects
      // are copies.
      const options = { ...item.config.options, datasource: 'samples', field: 'picture', labelfield }
      return { ...item.config, options }
    },
  }
})

export const image = defineDesign({
  type: 'image',
  defaults: {
    title: '图片',
    icon: 'icon iconfont qelu-common-tupian1',
    field: '',
    options,
  },
  variants: {
    screen: { defaults: screenDefaults, preview: { frame: 'grid', raised: true } },
  },
  preview: { still: true, component: preview },
  rows: { form: rows, portal: portalRows, screen: screenRows },
  events: {
    form: events,
    portal: events,
    screen: [{ key: 'clickevent', label: '点击事件', title: '按钮点击,参数:para' }],
  },
})
