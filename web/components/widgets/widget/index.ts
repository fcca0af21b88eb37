export type * from './entry'
export { addMembers, callMember, rowsOf, type Widget } from './widget'
