import { init } from 'echarts'
import { createApp, h, nextTick, reactive, type App } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { drawBars } from '@/components/chart/bar'
import { drawPie } from '@/components/chart/pie'
import { drawScatter } from '@/components/chart/scatter'
import { createRenderers, FormItem, provideRenderers } from '@/components/formitem'
import { barChart, pieChart, scatterChart } from '@/components/formitem/controls/chart'
import { createHost, provideHost } from '@/components/host'
import '@/kit/theme/index.css'

/** Twelve charts of 200 rows, drawn by the client and by the library alone. */
const kinds = { 'chart-bar': drawBars, 'chart-pie': drawPie, 'chart-scatter': drawScatter }
type Kind = keyof typeof kinds

const chart = (type: Kind, options: object): ControlDescriptor & { type: Kind } => ({
  type,
  options: { height: 240, datasource: 'rows', xfield: 'name', yfield: 'amount', ...options },
})
const series = ['amount', 'cost', 'rate'].map((field) => ({ field, title: field, charttype: 'bar' }))
const charts = Array.from({ length: 3 }, (_, round) => [
  chart('chart-bar', { seriesvalue: series }),
  chart('chart-bar', { seriesvalue: series.map((one) => ({ ...one, charttype: 'line' })) }),
  chart('chart-pie', { radius: { max: '70%' }, series: { label: { show: round > 0 } } }),
  chart('chart-scatter', { xfield: 'cost', classfield: 'kind' }),
]).flat()

let seed = 1
const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647
const newRows = () =>
  Array.from({ length: 200 }, (_, index) => ({
    id: index,
    name: `商品${index}`,
    kind: `类别${index % 4}`,
    amount: random() * 1000,
    cost: random() * 500,
    rate: random() * 100,
    remark: 'x'.repeat(40),
  }))

/** What either side does with new rows. */
interface Contender {
  prepare(): () => void
  remove(): void
}

function client(place: HTMLElement): Contender {
  const host = createHost({ features: [] })
  host.remotedata.rows = newRows()
  const app: App = createApp({
    setup() {
      provideHost(host)
      provideRenderers(
        createRenderers({ types: [barChart, pieChart, scatterChart], unknown: { type: '' } as never }),
      )
      return () =>
        charts.map((config) => h(FormItem, { config: reactive({ ...config }), remotedata: host.remotedata }))
    },
  })
  app.mount(place)
  return {
    prepare() {
      const rows = newRows()
      return () => (host.remotedata.rows = rows)
    },
    remove() {
      app.unmount()
      host.scope.stop()
    },
  }
}

function bare(place: HTMLElement): Contender {
  const optionsOf = (rows: unknown) =>
    charts.map((config) => kinds[config.type]({ config, rows, bdev: false }).option ?? {})
  const drawn = optionsOf(newRows()).map((option) => {
    const area = place.appendChild(document.createElement('div'))
    area.style.height = '240px'
    const chart = init(area)
    chart.setOption(option)
    return chart
  })
  return {
    prepare() {
      const options = optionsOf(newRows())
      return () => drawn.forEach((chart, index) => chart.setOption(options[index] ?? {}))
    },
    remove() {
      for (const chart of drawn) chart.dispose()
      place.replaceChildren()
    },
  }
}

const contenders = { client, bare }
type Name = keyof typeof contenders
const mounted: Partial<Record<Name, Contender>> = {}

const bench = {
  mount(name: Name) {
    mounted[name] = contenders[name](document.getElementById(name) as HTMLElement)
  },
  remove(name: Name) {
    mounted[name]?.remove()
    delete mounted[name]
  },
  /** Milliseconds from new rows until they are painted. */
  async refresh(name: Name): Promise<number> {
    const change = mounted[name]?.prepare()
    const begin = performance.now()
    change?.()
    await nextTick()
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
    return performance.now() - begin
  },
}
Object.assign(window, { bench })
