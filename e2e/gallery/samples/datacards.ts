/*
 * Shows nine card widgets on the same three rows and a price widget on rows of its own. For each
 * type in `fields`, the options are merged from `layout`, `common` and that type's own entries,
 * whose values name columns of the rows.
 */
import type { Sample } from '../sample'

const rows = [
  {
    name: '在途订单',
    value: 1286,
    total: 5200,
    icon: 'el-icon-goods',
    colour: '#2f6fdb',
    note: '其中 12 单今日到货',
    who: '孙悦',
    when: '2小时前',
  },
  {
    name: '待收货款',
    value: 48210.5,
    total: 90000,
    icon: 'el-icon-money',
    colour: '#d9822b',
    note: '较上周下降 8%',
    who: '张伟',
    when: '昨天',
  },
  {
    name: '库存预警',
    value: 37,
    total: 420,
    icon: 'el-icon-warning',
    colour: '#cf2f36',
    note: '请及时补货',
    who: '李娜',
    when: '3天前',
  },
]
/**
 * The first two rows repeat plan and price and differ in `line`: one plan spread over two rows.
 */
const plans = [
  { plan: '基础版', price: 99, unit: '元/月', line: '5 个用户' },
  { plan: '基础版', price: 99, unit: '元/月', line: '10 GB 空间' },
  { plan: '旗舰版', price: 399, unit: '元/月', line: '不限用户' },
]
/**
 * A type needs an entry here to be shown, even an empty one.
 */
const fields: Record<string, Record<string, string>> = {
  'data-tabs': { subtitle: 'who', allcount: 'total', text: 'note', key: 'name' },
  'data-box': {},
  'data-cardtext': { name: 'who', date: 'when', content: 'note' },
  'data-display': {},
  'data-icons': {},
  'data-progress': {},
  'data-rotate': {},
  'data-panel': {},
  'data-img': { name: 'name', text: 'note' },
}
const common = { title: 'name', count: 'value', icon: 'icon', color: 'colour' }
const layout = { datasource: 'cards', span: 8, animation: true }
/**
 * This `title` belongs to the config; the `title` in `common` sits in the options and names a
 * column.
 */
const shared = { clickevent: 'console.info(item.title)', title: '' }

export const samples: Sample[] = [
  ...Object.entries(fields).map(([type, more]) => ({
    config: { ...shared, type, key: type, name: type, options: { ...layout, ...common, ...more } },
    remotedata: { cards: rows },
    width: 700,
  })),
  {
    config: {
      ...shared,
      type: 'data-price',
      key: 'price',
      name: 'price',
      options: {
        ...layout,
        title: 'plan',
        price: 'price',
        append: 'unit',
        list: 'line',
        numcss: 'font-size: 48px',
        itemcss: 'border-top: 4px solid orange',
      },
    },
    remotedata: { cards: plans },
    width: 700,
  },
]
