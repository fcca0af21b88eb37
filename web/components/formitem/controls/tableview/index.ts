import type { ControlDescriptor } from '@common/design'
import type { WidgetEntry } from '@/components/widgets/widget'
import { widgetControl } from '../widget-control'
import { tableViewEvents } from './events'

/** Whether it fills the box around it. */
export const isWhole = ({ autoflex, height }: ControlDescriptor) => Boolean(autoflex) || height === '100%'

const pageTable = () => import('@/components/zolvatable/tableview/TableView.vue')

export const tableView = (type: string, view: WidgetEntry['view'] = pageTable) =>
  widgetControl(
    {
      type,
      view,
      rows: { code: 'datasource', recordFirst: true, tellsAge: true },
      events: tableViewEvents,
    },
    // Its grid says by itself that it waits.
    { box: (config) => ({ height: isWhole(config) ? '100%' : 'auto' }), showsRows: () => false },
  )

export const tableview = tableView('tableview')
/** On portal pages, parts and big screens a "table" is the same. */
export const portalTable = tableView('table')
