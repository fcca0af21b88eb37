/*
 * Joins the operation lists of five neighbouring modules into one, so that a caller needs a single
 * import.
 */
import { outsideDocumentOperations } from './documents'
import { lookupOperations } from './lookups'
import { mapOperations } from './maps'
import { platformOperations } from './platforms'
import { relayOperations } from './relay'

export const outsideOperations = [
  ...outsideDocumentOperations,
  ...lookupOperations,
  ...mapOperations,
  ...platformOperations,
  ...relayOperations,
]
