/*
 * Describes the table control to the designer: its starting settings, preview, setting rows and
 * events for forms, portal pages and big screens. Portal pages and screens start from the same
 * defaults but differ in preview, rows and events.
 */
import { gridColumnDefaults, tableDefaults, untitledTable } from '@common/control-options'
import type { ControlDescriptor } from '@common/design'
import { defineDesign } from '@/components/designer/core/control-design'
import { formColumns, portalColumns } from './design/column-dialogs'
import { buttonEvent, gridEventRows, screenTableEvents } from './design/event-rows'
import { gridRows } from './design/grid-rows'
import { screenTableRows } from './design/screen-rows'
import { tableOnPage, tableOnScreen } from '../tableview/design'
import TablePreview from './TablePreview.vue'

/**
 * `more` is spread last, so it wins over the grid's column defaults.
 */
const sampleColumn = (position: number, more: object = {}) => ({
  ...gridColumnDefaults,
  field: `field${position}`,
  label: `text${position}`,
  ...more,
})
/**
 * The same two column objects stand in the form's defaults and in the portal's.
 */
const otherColumns = [sampleColumn(2, { automerge: false }), sampleColumn(3, { automerge: false })]

const defaults = {
  title: untitledTable,
  icon: 'icon iconfont qelu-common-biaodanzujian-biaoge',
  ...tableDefaults,
  datasource: '',
}

const portalDefaults: ControlDescriptor = {
  ...defaults,
  cols: [sampleColumn(1), ...otherColumns],
  options: {},
}
// Works on the spread copy, so the form's `defaults` keep their `minheight`.
delete portalDefaults.minheight

/**
 * Only the form's first sample column starts with an empty `enumarr`.
 */
export const table = defineDesign({
  type: 'table',
  defaults: { ...defaults, cols: [sampleColumn(1, { enumarr: [] }), ...otherColumns] },
  preview: { frame: 'grid', component: TablePreview },
  variants: {
    portal: { defaults: portalDefaults, preview: tableOnPage },
    screen: { defaults: portalDefaults, preview: tableOnScreen },
  },
  rows: { form: gridRows(formColumns), portal: gridRows(portalColumns), screen: screenTableRows },
  events: { form: gridEventRows, portal: [buttonEvent, ...gridEventRows], screen: screenTableEvents },
})
