import type { Operation } from '../core/operation'
import { fileOperations } from '../files'
import { outsideOperations } from '../outside'
import { menuOperations } from './menu'
import { sessionOperations } from './session'
import { systemOperations } from './system'

/** Every operation that the server answers. */
export const operations: Operation[] = [
  ...sessionOperations,
  ...menuOperations,
  ...systemOperations,
  ...fileOperations,
  ...outsideOperations,
]
