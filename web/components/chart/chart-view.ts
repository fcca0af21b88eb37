/*
 * Binds one way to draw, and the library parts that it needs, to ChartView, so that callers pass
 * only a widget.
 */
import { h, type Component } from 'vue'
import type { ChartParts } from '@/kit/chart/option'
import type { Widget } from '@/components/widgets/widget'
import ChartView from './ChartView.vue'
import type { Draw } from './drawing'

/** The view of a type of chart. */
export function chartView(draw: Draw, parts: ChartParts): Component {
  const View = ({ widget }: { widget: Widget }) => h(ChartView, { widget, draw, parts })
  // Without this, Vue would count other attributes as props too.
  View.props = ['widget']
  return View as Component
}
