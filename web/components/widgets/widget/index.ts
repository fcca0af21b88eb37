export type * from './entry'
export { addMembers, callMember, rowsOf, type Widget, type WidgetProps } from './widget'
