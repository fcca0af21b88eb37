import type { Host } from './host'

/** Another one tells that another record or a draft is on the page. New records have no key yet. */
export const recordId = ({ vostate, editkey, data }: Host): unknown =>
  vostate === 'add' ? editkey : data.keyid
