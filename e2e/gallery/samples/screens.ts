/*
 * Shows the big screen widgets, starting from the `defaults` each design exports and changing just
 * what a sample needs. `sample` feeds them the plain `remotedata`; `hard` swaps in figures that
 * are awkward to fit. A few samples replace the data again for long lists and a wide table, and
 * the last two runs go through the numbered borders and decorations.
 */
import type { ControlDescriptor } from '@common/design'
import { capsule, scrollranking, scrolltable } from '@/components/formitem/controls/boards/design'
import { border } from '@/components/formitem/controls/border/design'
import { decoration } from '@/components/formitem/controls/decoration/design'
import { digital } from '@/components/formitem/controls/digital/design'
import { circle, percent, percentguage, ring, water } from '@/components/formitem/controls/gauges/design'
import type { Sample } from '../sample'

/**
 * The first name comes twice, with totals 48210.5 and 6410, so a widget can't take it as a unique
 * key. Orders fall by 3 a row, from 40 to 22.
 */
const sales = [
  ['华东 <b>大区</b>', 48210.5],
  ['华南', 39870],
  ['华北', 31020],
  ['西南', 22480],
  ['东北', 9120],
  ['西北', 8030],
  ['华东 <b>大区</b>', 6410],
].map(([name, total], index) => ({ name, total, orders: 40 - index * 3 }))

const remotedata = { sales, rates: [{ name: '完成率', rate: 62 }] }
const fields = { datasource: 'sales', namefield: 'name', valuefield: 'total' }
const rate = { datasource: 'rates', valuefield: 'rate', numfield: 'rate', field: 'name' }
/**
 * 100 / 3 has no end of decimals, so a widget that doesn't round shows a long tail.
 */
const quotients = { kpi: [{ name: '完成率', rate: 100 / 3, total: 1234567.89, long: '本月目标完成率' }] }
/**
 * Totals fall from 980.5 to 248.5, and would turn negative at an 18th row.
 */
const many = Array.from({ length: 13 }, (_, at) => ({ name: `第${at + 1}营业部`, total: 980.5 - at * 61 }))
const orders = Array.from({ length: 6 }, (_, at) => ({
  code: `SO-20261228-00${at}`,
  customer: at % 2 ? '松澜市第七实验中学' : '临汐市丰收节农机销售服务有限公司北泽分公司',
  total: 1234567.89 / (at + 1),
  day: '2026-12-28 10:30',
}))
/**
 * Four columns of 90 fill the sample's width of 360.
 */
const orderHeader = ['code', 'customer', 'total', 'day'].map((field) => ({ label: field, field, width: 90 }))
const header = [
  { label: '大区', field: 'name', width: '180' },
  { label: '销售额', field: 'total', width: 120 },
  { label: '订单', field: 'orders', width: 80 },
]

/**
 * `index` has to differ between samples of one type, or their keys clash.
 */
const sample = (defaults: ControlDescriptor, more: ControlDescriptor, index: number): Sample => ({
  config: { ...defaults, ...more, key: `${String(defaults.type)}${index}` },
  remotedata,
  isOnScreen: true,
})

/**
 * `more` comes after the kpi fields and can replace them, as the digital one does with `total`.
 * The fixed 9 leaves room for one call per type.
 */
const hard = (defaults: ControlDescriptor, more: ControlDescriptor, width?: number): Sample => ({
  ...sample(defaults, { datasource: 'kpi', numfield: 'rate', valuefield: 'rate', field: 'name', ...more }, 9),
  remotedata: quotients,
  width,
})

/**
 * The doubled backslash in `content` hands the widget a backslash and an n, not a line break.
 * Border types are numbers from 1 to 13 and display types strings from '1' to '12', while both
 * number their keys from 0.
 */
export const samples: Sample[] = [
  sample(digital.defaults, { ...fields, unit: '元' }, 1),
  sample(
    digital.defaults,
    { ...fields, content: '第一 {nt} 元\\n第二 {nt} 元', numheight: 80, height: 140 },
    2,
  ),
  sample(capsule.defaults, { ...fields, unit: '元' }, 1),
  sample(scrollranking.defaults, { ...fields, unit: ' 元' }, 1),
  sample(scrolltable.defaults, { datasource: 'sales', header }, 1),
  sample(ring.defaults, fields, 1),
  sample(percentguage.defaults, rate, 1),
  sample(circle.defaults, { ...rate, isbind: true }, 1),
  sample(percent.defaults, rate, 1),
  sample(water.defaults, rate, 1),
  sample(
    scrolltable.defaults,
    { datasource: 'sales', header, index: true, autowidth: false, align: 'left' },
    2,
  ),
  hard(
    digital.defaults,
    { valuefield: 'total', content: '约', unit: '元', description: '集团本年累计销售额（含税、含运费）' },
    200,
  ),
  hard(percentguage.defaults, {
    showaxistick: true,
    showaxislabel: true,
    showpointer: true,
    startangle: 135,
    endangle: 405,
  }),
  hard(circle.defaults, { isbind: true, numfield: 'total', field: 'long' }),
  hard(percent.defaults, { height: 30, localgradient: true }, 160),
  hard(water.defaults, { shape: 'roundRect', height: 90 }, 160),
  ...[capsule, scrollranking].map(({ defaults }) => ({
    ...sample(defaults, { ...fields, unit: '万元' }, 9),
    remotedata: { sales: many },
    width: 320,
  })),
  {
    ...sample(
      scrolltable.defaults,
      { datasource: 'orders', header: orderHeader, carousel: 'page', clickevent: 'document.title = cell' },
      9,
    ),
    remotedata: { orders },
    width: 360,
  },
  ...Array.from({ length: 13 }, (_, at) =>
    sample(border.defaults, { bordertype: at + 1, title: '经营概览', cols: [] }, at),
  ),
  ...Array.from({ length: 12 }, (_, at) =>
    sample(decoration.defaults, { displaytype: String(at + 1), text: '经营概览', fontcolor: '#7ce7fd' }, at),
  ),
]
