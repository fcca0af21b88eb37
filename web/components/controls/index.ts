/*
 * Puts together the palette from which forms are built. Two of its groups are fixed lists, made
 * once when the module is loaded; the other two are given as loader functions that are handed over
 * without being called here. The order in the lists is the order of the entries, so moving a name
 * or a slice moves it in the palette.
 */
import type { ControlDescriptor } from '@common/design'
import { loadComponents, loadParts } from '@/components/designer/palette/loaded-lists'
import { layoutRows, offeredIn } from '@/components/designer/palette/offered'
import type { Palette } from '@/components/designer/palette/palette'

const offered = offeredIn('form')

/** What the palette of forms offers, in its order. Nobody writes into these: a drop takes a copy. */
const standardControls = offered(`
  layout container btngroup button dropdownbtn office wpsdoc doccompare link searchbutton table gantt collapse calendar
  imgmenu zolvaheadertab flowurgent orgrelation transfer cascader tree cardmenu flowaprrove quickfilter date time
  datetime text color progress richtext refer textarea number radiogroup checkbox checkboxgroup clock timer amap rate
  tabpanel select switch pdfview upload slider tag coder esign tagdata support icon viewcount mystore label divider
  zolvaboxmenu qrcode step card affix image carousel comment login usertmp video license iframe menu router timeline
`)

/**
 * The icon and visible come after the spread and so replace what a row brings along. The copy is
 * shallow: nested values are still shared with layoutRows.
 */
const rows = layoutRows.map((row) => ({
  ...row,
  icon: 'icon iconfont qelu-common-fenleiorguangchangorqita',
  visible: true,
}))

/**
 * The container is placed second, between the first row and the rest, by cutting rows at 1. With a
 * single row the second slice is empty and the container is followed by the view entries.
 */
const layoutControls: readonly ControlDescriptor[] = [
  ...rows.slice(0, 1),
  {
    type: 'container',
    title: '页面容器',
    icon: 'icon iconfont qelu-common-mobankuangjia-xianxing',
    height: '100%',
    mainitems: [],
    headeritems: [],
    asideitems: [],
    visible: true,
    flowshow: true,
    layout: 'ud',
    aside: { visible: true, width: 300 },
    header: {
      auto: true,
      type: 'header',
      height: 80,
      visible: true,
      topcss: 'padding:20px 20px 0px 20px;background:#fff',
    },
    main: {
      type: 'main',
      visible: true,
      maincss: 'padding:20px;background:#fff',
      maincss1: 'padding:2px;background:#fff',
    },
  },
  ...rows.slice(1),
  ...offered('view'),
]

/** The palette of forms. */
export const formPalette: Palette = {
  groups: [
    { title: '布局容器', entries: layoutControls, isSearched: false },
    { title: '标准组件', entries: standardControls },
    { title: '自定义组件', entries: loadComponents, isWide: true },
    { title: '数据部件', entries: loadParts, isWide: true },
  ],
}
