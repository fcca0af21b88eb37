export type * from './entry'
export { addMembers, callMember, rowsAt, widgetRows, widgetWords, type Widget } from './widget'
