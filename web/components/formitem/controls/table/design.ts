import { gridColumnDefaults, tableDefaults } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { gridEventRows } from './design/event-rows'
import { gridRows } from './design/grid-rows'
import TablePreview from './TablePreview.vue'

const sampleColumn = (position: number, more: object) => ({
  ...gridColumnDefaults,
  field: `field${position}`,
  label: `text${position}`,
  ...more,
})

export const table = defineDesign({
  type: 'table',
  defaults: {
    title: '表格',
    icon: 'icon iconfont qelu-common-biaodanzujian-biaoge',
    ...tableDefaults,
    datasource: '',
    cols: [
      sampleColumn(1, { enumarr: [] }),
      sampleColumn(2, { automerge: false }),
      sampleColumn(3, { automerge: false }),
    ],
  },
  preview: { frame: 'grid', component: TablePreview },
  rows: { form: gridRows },
  events: { form: gridEventRows },
})
