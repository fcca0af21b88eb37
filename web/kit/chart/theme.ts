/** Colours of series that have none of their own, on light and on dark ground. */
const palettes = {
  light: ['#2f6fdb', '#1fa68c', '#f0a132', '#e0626b', '#7d66d4', '#37aedb', '#8ab53c', '#dd7fb2', '#7a889e'],
  dark: ['#6ea6ff', '#43c6aa', '#f2b95a', '#f0838a', '#a692f2', '#66c8ec', '#acd060', '#ee9cc9', '#a2aec0'],
}

export type ChartTheme = ReturnType<typeof makeTheme>

/** The theme "helianthus": our colours and text sizes, legends above the chart. */
function makeTheme(style: CSSStyleDeclaration) {
  const token = (name: string) => style.getPropertyValue(`--${name}`).trim()
  const size = (name: string) => parseFloat(token(`text-${name}`)) || 12
  const isDark = style.colorScheme === 'dark'
  const text = token('text')
  const soft = token('text-soft')
  const faint = token('text-faint')
  const line = token('line')
  const surface = token('surface')
  const small = { color: soft, fontSize: size('small') }
  // Figures are often wider than their stage or their bar, and stand half on it and half on the page.
  const label = { color: text, textBorderColor: surface, textBorderWidth: 3 }
  const axis = {
    nameTextStyle: { color: faint },
    axisLine: { lineStyle: { color: token('line-strong') } },
    axisTick: { lineStyle: { color: token('line-strong') } },
    axisLabel: { color: faint },
    splitLine: { lineStyle: { color: [token('line-soft')] } },
    splitArea: { areaStyle: { color: ['transparent', token('surface-soft')] } },
  }
  return {
    darkMode: isDark,
    color: palettes[isDark ? 'dark' : 'light'],
    textStyle: { fontFamily: token('font') || 'sans-serif', fontSize: size('small') },
    title: {
      left: 0,
      top: 0,
      padding: [2, 4],
      itemGap: 4,
      // Characters need more than the size of their font, and are cut at the chart's edge.
      textStyle: { color: text, fontSize: size('large'), lineHeight: size('large') * 1.3, fontWeight: 600 },
      subtextStyle: { color: faint, fontSize: size('small') },
    },
    legend: {
      top: 0,
      bottom: null,
      itemGap: 12,
      itemWidth: 14,
      itemHeight: 10,
      itemStyle: { borderWidth: 0 },
      textStyle: small,
      inactiveColor: token('text-disabled'),
      inactiveBorderColor: token('text-disabled'),
      pageTextStyle: small,
      pageIconSize: 11,
      pageIconColor: soft,
      pageIconInactiveColor: line,
    },
    // Labels and names of axes have their room inside of these.
    grid: { top: 60, left: 8, right: 16, bottom: 8 },
    categoryAxis: { ...axis, splitLine: { show: false } },
    valueAxis: { ...axis, axisLine: { ...axis.axisLine, show: false }, axisTick: { show: false } },
    tooltip: {
      backgroundColor: surface,
      borderColor: line,
      defaultBorderColor: line,
      textStyle: { color: text, fontSize: size('small') },
      // Long names take more lines, so that the figure after them is never outside. The library would have it over
      // dialogs, which begin at 2000.
      extraCssText: 'white-space: normal; z-index: 1000',
      axisPointer: { crossStyle: { color: faint } },
    },
    axisPointer: {
      lineStyle: { color: faint },
      shadowStyle: { color: isDark ? 'rgba(255,255,255,0.05)' : 'rgba(24,39,75,0.05)' },
      label: { backgroundColor: soft, color: surface },
    },
    // Its figures may lie on a map.
    visualMap: {
      textStyle: { ...small, textBorderColor: surface, textBorderWidth: 2 },
      contentColor: token('accent'),
      inactiveColor: line,
    },
    // The library would colour figures for the bar that they stand in, and they move out of it where it is too small.
    bar: { label, select: { itemStyle: { borderColor: text } } },
    line: { symbolSize: 5, label },
    pie: { itemStyle: { borderColor: surface } },
    funnel: { label },
    gauge: {
      axisLabel: { color: faint },
      title: { color: soft, fontSize: size('base') },
      detail: { color: text },
    },
    sunburst: { itemStyle: { borderColor: surface, borderWidth: 1 } },
    radar: {
      axisName: { color: soft },
      axisLine: { lineStyle: { color: line } },
      splitLine: { lineStyle: { color: line } },
      splitArea: { areaStyle: { color: [surface, token('surface-hover')] } },
    },
    tree: { lineStyle: { color: token('line-strong') }, label: { color: text } },
    map: {
      defaultItemStyleColor: token('surface-hover'),
      label: { color: soft, textBorderColor: surface, textBorderWidth: 2 },
      itemStyle: { borderColor: token('line-strong'), areaColor: token('surface-hover') },
      emphasis: {
        label: { color: token('on-accent'), textBorderColor: token('accent'), textBorderWidth: 2 },
        itemStyle: { areaColor: token('accent') },
      },
      select: { label: { color: text }, itemStyle: { color: token('accent-soft') } },
    },
  }
}

/** `isDarkPart`: the place is dark in every theme. */
type Wear = (theme: ChartTheme, isDarkPart: boolean) => void

interface Wearer {
  element: Element
  wear: Wear
  /** What it wears. */
  key?: string
}

const charts = new Set<Wearer>()
let watcher: MutationObserver | undefined
/** Those of the page and of its parts that are dark, or light, in every theme. */
let themes = new WeakMap<Element, { key: string; theme: ChartTheme }>()

/** Gives the theme of the place that a chart stands in, now and after each change of it, until the answer is called. */
export function followTheme(element: Element, wear: Wear): () => void {
  watcher ??= new MutationObserver(changed)
  // Any element around the chart can be the one that makes it dark or light.
  for (let around: Element | null = element; around; around = around.parentElement) {
    watcher.observe(around, { attributeFilter: ['class'] })
  }
  // While nobody was watching, the page may have changed.
  if (!charts.size) themes = new WeakMap()
  const chart: Wearer = { element, wear }
  charts.add(chart)
  dress(chart)
  return () => {
    charts.delete(chart)
    if (charts.size) return
    watcher?.disconnect()
    watcher = undefined
  }
}

function changed(): void {
  themes = new WeakMap()
  for (const chart of charts) dress(chart)
}

function dress(chart: Wearer): void {
  const place = chart.element.closest('.dark-surface, .light-surface') ?? document.body
  const isDarkPart = place.matches('.dark-surface')
  let found = themes.get(place)
  if (!found) {
    const theme = makeTheme(getComputedStyle(place))
    found = { key: JSON.stringify([theme, isDarkPart]), theme }
    themes.set(place, found)
  }
  if (found.key === chart.key) return
  chart.key = found.key
  chart.wear(found.theme, isDarkPart)
}
