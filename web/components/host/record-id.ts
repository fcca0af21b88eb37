import type { Host } from './host'

/** Another one tells that another record or a draft is on the page. New records have no key yet. */
export const recordId = ({ vostate, record }: Host): unknown =>
  vostate === 'add' ? record : record.data.keyid
