import { widgetControl } from '../widget-control'
import { tableViewEvents } from './events'

const tableView = (type: string) =>
  widgetControl(
    {
      type,
      view: () => import('@/components/zolvatable/tableview/TableView.vue'),
      rows: { code: 'datasource', from: ['part.data', 'part.remotedata', 'host.data', 'host.remotedata'] },
      events: tableViewEvents,
    },
    { box: ({ autoflex, height }) => ({ height: autoflex || height === '100%' ? '100%' : 'auto' }) },
  )

export const tableview = tableView('tableview')
/** On portal pages, parts and big screens a "table" is the same. */
export const portalTable = tableView('table')
