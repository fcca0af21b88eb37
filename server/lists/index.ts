/*
 * Gathers the operations of the list modules beside it into one flat array, in the order of the
 * spreads. A module's operations are part of it only if spread here.
 */
import { dataSourceOperations } from './data-sources'
import { exportOperations } from './exports'
import { listOperations } from './lists'
import { listPictureOperations } from './pictures'
import { printOperations } from './printing'
import { referOperations } from './refers'
import { reportOperations } from './report'
import { sourceExportOperations } from './source-exports'

export const allListOperations = [
  ...dataSourceOperations,
  ...exportOperations,
  ...listOperations,
  ...listPictureOperations,
  ...printOperations,
  ...referOperations,
  ...reportOperations,
  ...sourceExportOperations,
]
