import { defineDesign, type CanvasPreview } from '@/components/designer/core/control-design'
import { eventsAt } from '@/components/designer/panel/common-rows'
import { buttonEvent, gridEventRows, screenTableEvents } from '../table/design/event-rows'
import { screenTableRows } from '../table/design/screen-rows'
import { isWhole } from '.'

/** Portal pages show the same table on the canvas, without rows. Only one that fills its box takes the canvas' height. */
export const tableOnPage: CanvasPreview = {
  frame: 'none',
  box: (config) => (isWhole(config) ? {} : { height: 'auto' }),
}

export const tableOnScreen: CanvasPreview = { ...tableOnPage, frame: 'grid' }

/** No palette offers it: it comes from older designs, and is set up by hand. */
export const tableview = defineDesign({
  type: 'tableview',
  defaults: { title: '表格', options: {} },
  variants: { portal: { preview: tableOnPage }, screen: { preview: tableOnScreen } },
  rows: { screen: screenTableRows },
  events: {
    portal: [buttonEvent, ...eventsAt(gridEventRows, 'selectionchange')],
    screen: screenTableEvents,
  },
})
