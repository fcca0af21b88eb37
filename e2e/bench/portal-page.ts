// The least that a page of twelve charts could cost: the same requests, one wait for design and data each, and the
// charts on the bare library.
import { BarChart, LineChart } from 'echarts/charts'
import { GridComponent, LegendComponent, TooltipComponent } from 'echarts/components'
import { init, use } from 'echarts/core'
import { CanvasRenderer } from 'echarts/renderers'

use([BarChart, LineChart, GridComponent, LegendComponent, TooltipComponent, CanvasRenderer])

/**
 * The recording page writes these as JSON and this one reads them back. Only the type may be
 * imported elsewhere: the module starts asking and drawing as soon as it is loaded.
 */
export interface Asked {
  url: string
  method: string
  body: string | null
}

interface Month {
  month: string
  amount: number
  orders: number
}

/**
 * A request that fails ends up as an empty object too, so one bad answer doesn't stop the others
 * of its step.
 */
const ask = ({ url, method, body }: Asked) =>
  fetch(url, {
    method,
    body,
    headers: {
      token: localStorage.getItem('bench_token') ?? '',
      ...(body === null ? {} : { 'content-type': 'application/x-www-form-urlencoded' }),
    },
  })
    .then((answer) => answer.json() as Promise<{ result?: Month[] }>)
    // Some answers are plain texts.
    .catch(() => ({}))

/**
 * The outer list is what must wait, the inner one what may run at once: [[a, b], [c, d]] asks for
 * c and d only when a and b have both been answered.
 */
const steps = JSON.parse(localStorage.getItem('bench_requests') ?? '[]') as Asked[][]
let answers: { result?: Month[] }[] = []
// Each step overwrites the answers before it, so the rows below can come only from the last step.
for (const step of steps) answers = await Promise.all(step.map(ask))

/**
 * Takes the first answer whose first row has a month. Empty results are passed over.
 */
const rows = answers.map(({ result }) => result).find((result) => result?.[0]?.month)
if (!rows) throw new Error('The requests brought no rows')
// Twelve charts, since the stopwatch waits for that many canvases. All of them draw the same rows.
for (let place = 0; place < 12; place++) {
  const area = document.body.appendChild(document.createElement('div'))
  Object.assign(area.style, { display: 'inline-block', width: '400px', height: '300px' })
  init(area).setOption({
    tooltip: { trigger: 'axis' },
    legend: {},
    xAxis: { data: rows.map(({ month }) => month) },
    yAxis: [{}, {}],
    series: [
      { name: '销售额', type: 'bar', data: rows.map(({ amount }) => amount) },
      { name: '订单数', type: 'line', smooth: true, yAxisIndex: 1, data: rows.map(({ orders }) => orders) },
    ],
  })
}
