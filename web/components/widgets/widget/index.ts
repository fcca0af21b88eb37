export type * from './entry'
export { addMembers, callMember, rowsAt, widgetRows, type Widget } from './widget'
