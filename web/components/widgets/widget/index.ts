export type * from './entry'
export { addMembers, callMember, rowsAt, rowsOf, type Widget } from './widget'
