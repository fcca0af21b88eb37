export { openView } from './frame'
export type { Call, WebView } from './types'
