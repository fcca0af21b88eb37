import type { ControlDescriptor } from '@common/design'
import { loadComponents, loadParts } from '@/components/designer/controlbox/loaded-lists'
import type { Palette } from '@/components/designer/controlbox/palette'
import { findDesign } from '@/components/formitem/design'

/** What the palette of forms and portal parts offers, in its order. Nobody writes into these: a drop takes a copy. */
export const controllist: readonly ControlDescriptor[] = [
  'layout',
  'container',
  'btngroup',
  'button',
  'dropdownbtn',
  'office',
  'wpsdoc',
  'doccompare',
  'link',
  'searchbutton',
  'table',
  'gantt',
  'collapse',
  'calendar',
  'imgmenu',
  'zolvaheadertab',
  'flowurgent',
  'orgrelation',
  'transfer',
  'cascader',
  'tree',
  'cardmenu',
  'flowaprrove',
  'quickfilter',
  'date',
  'time',
  'datetime',
  'text',
  'color',
  'progress',
  'richtext',
  'refer',
  'textarea',
  'number',
  'radiogroup',
  'checkbox',
  'checkboxgroup',
  'clock',
  'timer',
  'amap',
  'rate',
  'tabpanel',
  'select',
  'switch',
  'pdfview',
  'upload',
  'slider',
  'tag',
  'coder',
  'esign',
  'tagdata',
  'support',
  'icon',
  'viewcount',
  'mystore',
  'label',
  'divider',
  'zolvaboxmenu',
  'qrcode',
  'step',
  'card',
  'affix',
  'image',
  'carousel',
  'comment',
  'login',
  'usertmp',
  'video',
  'license',
  'iframe',
  'menu',
  'router',
  'timeline',
].map(offered)

const row = (title: string, columns: number): ControlDescriptor => ({
  type: 'layout',
  title,
  icon: 'icon iconfont qelu-common-fenleiorguangchangorqita',
  justify: '',
  align: 'middle',
  gutter: 0,
  visible: true,
  cols: Array.from({ length: columns }, () => ({ span: 24 / columns, items: [] })),
})

export const layoutlist: readonly ControlDescriptor[] = [
  row('单列布局', 1),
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
  row('双列布局', 2),
  row('三列布局', 3),
  row('四列布局', 4),
  offered('view'),
]

/** The tool box of forms. */
export const formPalette: Palette = {
  groups: [
    { title: '布局容器', entries: layoutlist, isSearched: false },
    { title: '标准组件', entries: controllist },
    { title: '自定义组件', entries: loadComponents, isWide: true },
    { title: '数据部件', entries: loadParts, isWide: true },
  ],
}

function offered(type: string): ControlDescriptor {
  const design = findDesign(type)
  if (!design) throw new Error(`The type ${type} has no design`)
  return design.defaults
}
