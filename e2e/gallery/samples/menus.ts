/*
 * Shows a menu upright, level and collapsed, then three menu widgets that name a data source. The
 * first three take `entries` straight from their options, while the box and card menus find
 * `steps` through field names such as `labelfield` and `titlefield`. Each click script logs what
 * it is given.
 */
import type { Sample } from '../sample'

/**
 * The second step has no colour and the third has markup in its title, so a widget meets both
 * cases.
 */
const steps = [
  { title: '采购订单', code: 'buy', icon: 'el-icon-shopping-cart-full', color: '#1f5fd0' },
  { title: '仓库收货', code: 'receive', icon: 'el-icon-box' },
  { title: '销售<b>发货</b>', code: 'send', icon: 'el-icon-truck', color: '#17803d' },
]

/**
 * The same list object goes to all three menus, so a widget that changed it would change the
 * others too.
 */
const entries = [
  { code: 'home', title: '首页', icon: 'el-icon-s-home' },
  {
    code: 'stock',
    title: '库存',
    icon: 'el-icon-box',
    options: [
      { code: 'in', title: '入库单' },
      { code: 'out', title: '出库单<b>(新)</b>' },
    ],
  },
  { code: 'reports', title: '报表', icon: 'el-icon-s-data' },
]
const menu = { type: 'menu', clickevent: 'console.info(item)' }

/**
 * The narrow width goes to the vertical menus; the horizontal one has none. The imgmenu names
 * `company` but carries no `remotedata`, so this sample gives it no rows.
 */
export const samples: Sample[] = [
  {
    config: {
      ...menu,
      key: 'm1',
      name: 'menu_1',
      title: '纵向',
      defindex: '10',
      options: { mode: 'vertical', unique: true, options: entries },
    },
    width: 220,
  },
  {
    config: {
      ...menu,
      key: 'm2',
      name: 'menu_2',
      title: '横向',
      options: {
        mode: 'horizontal',
        options: entries,
        bgcolor: '#1b4fae',
        fontcolor: '#dbe6fb',
        activecolor: '#fff',
      },
    },
  },
  {
    config: {
      ...menu,
      key: 'm3',
      name: 'menu_3',
      title: '收起',
      options: { mode: 'vertical', collapse: true, options: entries },
    },
    width: 220,
  },
  {
    config: {
      type: 'zolvaboxmenu',
      key: 'x1',
      name: 'zolvaboxmenu_1',
      clickevent: 'console.info(data)',
      colors: [{ color: '#c05200' }],
      options: {
        bremote: true,
        datasource: 'steps',
        labelfield: 'title',
        iconfield: 'icon',
        colorfield: 'color',
        span: 6,
        itemwidth: 64,
        itemheight: 64,
        radius: 16,
      },
    },
    remotedata: { steps },
  },
  {
    config: {
      type: 'cardmenu',
      key: 'k1',
      name: 'cardmenu_1',
      title: '常用流程',
      datasource: 'steps',
      titlefield: 'title',
      valuefield: 'code',
      iconbtns: [{ name: '编辑', icon: 'el-icon-edit' }],
      clickevent: 'console.info(item, itemdata)',
      iconclickevent: 'console.info(name, item)',
    },
    remotedata: { steps },
    width: 300,
  },
  {
    config: {
      type: 'imgmenu',
      key: 'i1',
      name: 'imgmenu_1',
      datasource: 'company',
      clickevent: 'console.info(item)',
    },
  },
]
