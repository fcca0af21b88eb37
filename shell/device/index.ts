/** The one place that says on what the app runs. An app package brings an implementation of its own. */
export { browser as device } from './browser/index'
export type * from './types'
