import { LegendComponent } from 'echarts/components'
import { use } from 'echarts/core'
import LegendView from 'echarts/lib/component/legend/ScrollableLegendView.js'
import type { ChartParts } from '../option'

/** The library cuts the last entry of a page, which the next page begins with. Here it shows there alone. */
class WholeEntries extends LegendView {
  override _updatePageInfoView(...[legend, page]: Parameters<LegendView['_updatePageInfoView']>): void {
    super._updatePageInfoView(legend, page)
    const entries = this.getContentGroup()
    const shown = entries.parent.getClipPath()?.getBoundingRect()
    if (!shown) return
    const direction = legend.getOrient().index
    const [from, size] = direction ? (['y', 'height'] as const) : (['x', 'width'] as const)
    const start = -page.contentPosition[direction]
    entries.eachChild((entry) => {
      const box = (entry as typeof entries).getBoundingRect()
      const entryStart = entry[from] + box[from]
      // An entry that is longer than a page is its first one.
      entry.ignore = entryStart > start + 1 && entryStart + box[size] > start + shown[size] + 1
    })
  }
}

export const legendPart: ChartParts[number] = (registers) => {
  use(LegendComponent)
  registers.registerComponentView(WholeEntries)
}
