/**
 * The header by which the phone app and the pages in it say who they are. They may share the session of the main frame in the same
 * browser, but never the business date that was chosen there: the app has no field for one and works under today's.
 */
export const inAppHeader = 'inapp'
