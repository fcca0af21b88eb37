import { dataSets, type DataSetOptions } from '../data-sets'
import { lists } from '../lists'
import { walks } from '../walks'

/** Of what all hosts have: that which portal pages and parts have in their own way. */
export const portalCommon = (options: DataSetOptions) => ({
  walks: walks(['table', 'tableview']),
  dataSets: dataSets({ takesStale: true, tellsTimers: true, scriptsRemember: true, ...options }),
  lists: lists({ isPortal: true }),
})
