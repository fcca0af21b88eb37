import type { ControlDescriptor } from '@common/design'
import { capsule, scrollranking, scrolltable } from '@/components/formitem/controls/boards/design'
import { border } from '@/components/formitem/controls/border/design'
import { decoration } from '@/components/formitem/controls/decoration/design'
import { digital } from '@/components/formitem/controls/digital/design'
import { circle, percent, percentguage, ring, water } from '@/components/formitem/controls/gauges/design'
import type { Sample } from '../sample'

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
const header = [
  { label: '大区', field: 'name', width: '180' },
  { label: '销售额', field: 'total', width: 120 },
  { label: '订单', field: 'orders', width: 80 },
]

const sample = (defaults: ControlDescriptor, more: ControlDescriptor, index: number): Sample => ({
  config: { ...defaults, ...more, key: `${String(defaults.type)}${index}` },
  remotedata,
  isOnScreen: true,
})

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
  ...Array.from({ length: 13 }, (_, at) =>
    sample(border.defaults, { bordertype: at + 1, title: '经营概览', cols: [] }, at),
  ),
  ...Array.from({ length: 12 }, (_, at) =>
    sample(decoration.defaults, { displaytype: String(at + 1), text: '经营概览', fontcolor: '#7ce7fd' }, at),
  ),
]
