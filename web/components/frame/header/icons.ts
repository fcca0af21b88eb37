/*
 * Draws line icons as function components, each a single path in a box of 24 by 24, stroked in the
 * text colour of whatever surrounds it.
 */
import { h, type FunctionalComponent } from 'vue'

const look = {
  viewBox: '0 0 24 24',
  fill: 'none',
  stroke: 'currentColor',
  'stroke-width': 1.6,
  'stroke-linecap': 'round',
  'stroke-linejoin': 'round',
}

/** Icons that the kit lacks, or draws much heavier than those beside them. */
const drawn =
  (path: string): FunctionalComponent =>
  () =>
    h('svg', look, h('path', { d: path }))

export const FoldMenu = drawn('M4 5.5h16M11.5 12H20M4 18.5h16M7.5 9l-3 3 3 3')
/**
 * Differs from FoldMenu in the arrow alone: this one runs from x 4.5 to a tip at 7.5 and points
 * right, the other the opposite way.
 */
export const UnfoldMenu = drawn('M4 5.5h16M11.5 12H20M4 18.5h16M4.5 9l3 3-3 3')
export const MenuLines = drawn('M4 5.5h16M4 12h16M4 18.5h16')
export const Functions = drawn('M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h6v6h-6z')
export const Theme = drawn('M8 4 3 7l2 4.5L7.5 10v10h9V10l2.5 1.5L21 7l-5-3a4 4 0 0 1-8 0z')
export const FontSize = drawn('M2.5 19 8.5 4.5h1L15.5 19M4.8 14h8.4M15.8 19l3-7.5h.4l3 7.5M16.9 16.5h4.2')
