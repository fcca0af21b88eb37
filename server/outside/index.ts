import { actionOperations } from './actions'
import { outsideDocumentOperations } from './documents'
import { exportOperations } from './exports'
import { lookupOperations } from './lookups'
import { mapOperations } from './maps'
import { platformOperations } from './platforms'
import { relayOperations } from './relay'

export const outsideOperations = [
  ...actionOperations,
  ...outsideDocumentOperations,
  ...exportOperations,
  ...lookupOperations,
  ...mapOperations,
  ...platformOperations,
  ...relayOperations,
]
