/*
 * Assembles the palettes from which controls are dragged onto portal pages and parts. Lists of
 * type names go through offered, which yields the descriptors, and groupsWith arranges these in
 * titled groups. The two palettes differ in the standard controls handed to groupsWith and in the
 * group of parts, which is added for pages alone.
 */
import type { ControlDescriptor } from '@common/design'
import { loadComponents, loadParts } from '@/components/designer/palette/loaded-lists'
import { layoutRows, offeredIn } from '@/components/designer/palette/offered'
import type { Palette, PaletteGroup } from '@/components/designer/palette/palette'
import { pictureOf } from './pictures'

const offered = offeredIn('portal')

export const layoutControls: readonly ControlDescriptor[] = [...layoutRows, ...offered('view')]

/**
 * The order of the names matters: the snapshot test in this folder compares the resulting
 * descriptors line by line.
 */
export const standardControls = offered(`
  layout btngroup dropdownbtn button table divider calendar gantt collapse orgrelation date time datetime text refer
  textarea number marquee carousel clock radiogroup checkbox checkboxgroup rate tabpanel select switch slider tag label
  step image zolvaboxmenu menu router card cardmenu qrcode usertmp video timeline
`)

/** Data cards and charts. */
export const dataControls = offered(`
  data-tabs data-box data-img data-cardtext data-display data-icons data-progress data-rotate data-panel datatext
  statistic cardblock data-price
  chart-pie chart-radar chart-scatter chart-gauge chart-funnel chart-tree chart-bar
`)

/**
 * loadComponents is handed over uncalled, so building the groups does not load the list.
 */
const groupsWith = (common: readonly ControlDescriptor[]): readonly PaletteGroup[] => [
  { title: '布局容器', entries: layoutControls, isSearched: false },
  { title: '标准组件', entries: common },
  { title: '数据组件', entries: dataControls, pictureOf },
  { title: '自定义组件', entries: loadComponents, isWide: true },
]

export const pagePalette: Palette = {
  mindsCapitals: true,
  groups: [...groupsWith(standardControls), { title: '数据部件', entries: loadParts, isWide: true }],
}

/** Parts hold no other parts and no place for pages. */
export const partPalette: Palette = {
  mindsCapitals: true,
  groups: groupsWith(standardControls.filter(({ type }) => type !== 'router')),
}
