/*
 * Draws bar, pie, funnel, gauge, sunburst, radar, scatter and tree charts from small data sets.
 * `chart` turns a type, a name, options and data into one sample, laying the options over `frame`.
 * In every call the `datasource` option repeats a key of the data passed last, which is how chart
 * and rows meet. Values come from formulas or literals, with nothing random, so the data is the
 * same on each run.
 */
import type { Sample } from '../sample'

const months = ['1月', '2月', '3月', '4月', '5月', '6月', '7月', '8月', '9月', '10月', '11月', '12月']
const regions = ['华东', '华南', '华北', '西南']

/**
 * The sines give uneven curves without chance: the first month has amount 120.456, cost 90 and
 * rate 12.5. The decimals are left unrounded, so the widgets get them as they are.
 */
const sales = months.map((month, index) => ({
  month,
  amount: 120.456 + 35 * Math.sin(index / 2) + 6 * index,
  cost: 70 + 20 * Math.cos(index / 3),
  rate: 12.5 + 4 * Math.sin(index),
}))
/**
 * The fifth month has just the first two regions, so there are 46 rows, not 48. A stacked chart
 * built from them has to match values to months by name, since pairing them by position would
 * shift the later months of the other two regions.
 */
const byRegion = months.flatMap((month, index) =>
  regions.slice(0, index === 4 ? 2 : 4).map((region, place) => ({
    month,
    region,
    amount: 40 + 15 * place + 8 * Math.sin(index + place),
  })),
)

/**
 * The amounts add up to 183.5, so a pie gives the first slice about 35% and the last about 1%. The
 * rows are not in order of size, so the funnel's descending sort has something to do.
 */
const shares = [
  { name: '食品', amount: 64.5 },
  { name: '日用品', amount: 48 },
  { name: '家电', amount: 33 },
  { name: '文具', amount: 12 },
  { name: '服装', amount: 21 },
  { name: '图书', amount: 3 },
  { name: '玩具', amount: 2 },
]

/**
 * Merged one level deep: a chart with its own `legend`, such as pie_side, replaces this one whole
 * and has to repeat `show`.
 */
const frame = {
  height: 320,
  legend: { show: true, left: 'center' },
}

/**
 * `name` serves as key too, so it must differ between the charts of this list. The copy of
 * `remotedata` is shallow: charts that use `sales` or `shares` still share the row objects.
 */
const chart = (type: string, name: string, options: object, remotedata: object): Sample => ({
  config: {
    type,
    key: name,
    name,
    clickevent: 'console.info(para.name, para.value, JSON.stringify(para.data))',
    options: { ...frame, ...options },
  },
  remotedata: { ...remotedata },
})

/**
 * In bar_lines each `seriesname` repeats a `yaxis` name, which ties amount and cost to the left
 * axis and rate to the right one. The `regions` set of bar_auto holds `byRegion`, not the list of
 * region names. Scatter points come from remainders: index 2 gets orders 5 + 74 % 60 = 19 and
 * amount 20 + 106 % 90 = 36. Orders stay within 5 to 64, amounts within 20 to 109 and sizes within
 * 12 to 37, while the three kinds take turns.
 */
export const samples: Sample[] = [
  chart(
    'chart-bar',
    'bar_lines',
    {
      datasource: 'sales',
      title: { show: true, text: '月度销售', subtext: '单位：万元' },
      xfield: 'month',
      yaxis: [
        { name: '金额', position: 'left' },
        { name: '毛利率', position: 'right', max: 40 },
      ],
      seriesvalue: [
        { title: '销售额', field: 'amount', charttype: 'bar', seriesname: '金额', barborderradius: 3 },
        { title: '成本', field: 'cost', charttype: 'bar', seriesname: '金额', linecolor: '#f0a132' },
        { title: '毛利率', field: 'rate', charttype: 'line', seriesname: '毛利率', linecolor: '#e0626b' },
      ],
    },
    { sales },
  ),
  chart(
    'chart-bar',
    'bar_auto',
    {
      datasource: 'regions',
      title: { show: true, text: '各区域销售' },
      xfield: 'month',
      stack: true,
      series: { auto: true, seriesfield: 'region', valuefield: 'amount', digital: 1, label: { show: true } },
    },
    { regions: byRegion },
  ),
  chart(
    'chart-bar',
    'bar_turned',
    {
      datasource: 'sales',
      xfield: 'month',
      xtoy: true,
      seriesvalue: [
        { title: '销售额', field: 'amount', charttype: 'bar' },
        {
          title: '成本',
          field: 'cost',
          charttype: 'area',
          fromcolor: '#7d66d4',
          tocolor: 'rgba(125,102,212,0.1)',
        },
      ],
    },
    { sales },
  ),
  chart(
    'chart-pie',
    'pie',
    {
      datasource: 'shares',
      title: { show: true, text: '产品占比' },
      xfield: 'name',
      yfield: 'amount',
      radius: { min: '45%', max: '70%' },
      series: {
        label: { show: true, position: 'outside', formatter: '{b}\n{d}%' },
        emphasis: { label: { show: true, fontSize: 16, fontWeight: 'bold' } },
      },
    },
    { shares },
  ),
  chart(
    'chart-pie',
    'pie_side',
    {
      datasource: 'shares',
      legend: { show: true, orient: 'vertical', left: 'left', color: '#37aedb', fontsize: 12 },
      xfield: 'name',
      yfield: 'amount',
      radius: { min: '0%', max: '80%' },
      series: { label: { show: true, position: 'inside', formatter: '{c}' } },
    },
    { shares },
  ),
  chart(
    'chart-funnel',
    'funnel',
    {
      datasource: 'shares',
      title: { show: true, text: '销售漏斗' },
      xfield: 'name',
      yfield: 'amount',
      series: { sort: 'descending', gap: 2, label: { show: true, position: 'inside' } },
    },
    { shares },
  ),
  chart(
    'chart-gauge',
    'gauge',
    {
      datasource: 'shares',
      title: { show: true, text: '目标完成', fontsize: 16 },
      xfield: 'name',
      yfield: 'amount',
      seriesname: '完成率',
      max: 100,
      formater: '{value}%',
      detailshow: true,
      detailfontsize: 24,
    },
    { shares },
  ),
  chart(
    'chart-sunburst',
    'sunburst',
    { datasource: 'places', title: { show: true, text: '各地业务' } },
    {
      places: [
        {
          name: '华东',
          children: [
            {
              name: '上海',
              children: [
                { name: '门店', value: 4 },
                { name: '网店', value: 6 },
              ],
            },
            { name: '杭州', value: 5 },
          ],
        },
        {
          name: '华南',
          children: [
            { name: '广州', value: 3 },
            { name: '深圳', value: 7 },
          ],
        },
      ],
    },
  ),
  chart(
    'chart-radar',
    'radar',
    {
      datasource: 'staff',
      title: { show: true, text: '能力评估' },
      xfield: 'name',
      shap: 'polygon',
      indicator: [
        { title: '沟通', field: 'talk', max: 100 },
        { title: '技术', field: 'skill', max: 100 },
        { title: '效率', field: 'speed', max: 100 },
        { title: '质量', field: 'quality', max: 100 },
        { title: '协作', field: 'team', max: 100 },
      ],
      areacolor: [],
    },
    {
      staff: [
        { name: '孙悦', talk: 90, skill: 60, speed: 75, quality: 82, team: 95 },
        { name: '李强', talk: 55, skill: 95, speed: 80, quality: 90, team: 60 },
      ],
    },
  ),
  chart(
    'chart-scatter',
    'scatter',
    {
      datasource: 'customers',
      title: { show: true, text: '客户分布' },
      classfield: 'kind',
      xfield: 'orders',
      yfield: 'amount',
      otherfield: 'size,name',
      sizefield: 'size',
      displayfield: 'name',
      xtitle: '订单数',
      ytitle: '金额',
      rangecolor: [
        { color1: '#9cc3ff', color2: '#2f6fdb' },
        { color1: '#8fe0cd', color2: '#1fa68c' },
      ],
      series: { emphasis: { label: { show: true, color: '#222b38' } } },
    },
    {
      customers: Array.from({ length: 30 }, (_, index) => ({
        kind: ['重点', '普通', '新客户'][index % 3],
        orders: 5 + ((index * 37) % 60),
        amount: 20 + ((index * 53) % 90),
        size: 12 + ((index * 7) % 26),
        name: `客户${index + 1}`,
      })),
    },
  ),
  chart(
    'chart-tree',
    'tree',
    {
      datasource: 'tree',
      series: { symbolSize: 9, initialTreeDepth: 3, top: 20, bottom: 20, left: 60, right: 80 },
    },
    {
      tree: [
        {
          name: '总部',
          children: [
            {
              name: '销售部',
              children: [
                { name: '一组', value: 8 },
                { name: '二组', value: 6 },
              ],
            },
            { name: '财务部', value: 4 },
            { name: '仓储部', value: 12 },
          ],
        },
      ],
    },
  ),
]
