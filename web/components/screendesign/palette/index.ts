/*
 * Puts together the palette of the screen designer as five titled groups. The data and standard
 * controls are picked here by type name, while the layout rows and the two loaded lists are passed
 * on as they are imported.
 */
import { loadComponents, loadParts } from '@/components/designer/palette/loaded-lists'
import { layoutRows, offeredIn } from '@/components/designer/palette/offered'
import type { Palette } from '@/components/designer/palette/palette'

const offered = offeredIn('screen')

/** Widgets, charts and frames. */
export const dataControls = offered(`
  layout card decoration capsule water percent digital scrolltable carousel scrollranking ring percentguage circle label
  image border clock timer marquee map chart-pie chart-gauge chart-scatter chart-sunburst chart-funnel chart-radar
  chart-bar video iframe
`)

export const standardControls = offered(`
  button date time datetime text refer textarea number radiogroup checkbox checkboxgroup rate cascader select switch
  slider qrcode usertmp
`)

/**
 * Only layout rows are dragged as 'grid', the same group that the drop rule of the screen's page
 * names. Without it they would not match the one place that holds rows directly.
 */
export const screenPalette: Palette = {
  groups: [
    { title: '布局容器', entries: layoutRows, isSearched: false, dragged: 'grid' },
    { title: '自定义组件', entries: loadComponents, isWide: true },
    { title: '数据组件', entries: dataControls, isPlain: true },
    { title: '标准组件', entries: standardControls },
    { title: '数据部件', entries: loadParts, isWide: true },
  ],
}
