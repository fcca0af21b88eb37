import { actionOperations } from './actions'
import { dataSourceOperations } from './datasources'
import { exportOperations } from './exports'
import { lookupOperations } from './lookups'
import { platformOperations } from './platforms'
import { relayOperations } from './relay'

export const outsideOperations = [
  ...actionOperations,
  ...dataSourceOperations,
  ...exportOperations,
  ...lookupOperations,
  ...platformOperations,
  ...relayOperations,
]
