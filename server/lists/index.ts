import { dataSourceOperations } from './data-sources'
import { exportOperations } from './exports'
import { listOperations } from './lists'
import { printOperations } from './printing'
import { referOperations } from './refers'

export const allListOperations = [
  ...dataSourceOperations,
  ...exportOperations,
  ...listOperations,
  ...printOperations,
  ...referOperations,
]
