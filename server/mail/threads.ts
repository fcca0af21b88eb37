import type { MailHead } from './store'

/** So many ids say enough about where a mail belongs. */
const mostIds = 30

/** The ids of mails, oldest first, in the form in which they are stored. The first one names the whole thread. */
export function threadOf(ids: readonly string[]): string {
  const [first, ...others] = ids.filter((id) => /^<[\x21-\x3b\x3d\x3f-\x7e]{1,900}>$/.test(id))
  return [first, ...others.slice(1 - mostIds)].join(' ')
}

/** Where a mail belongs that answers or forwards this one. */
export const threadAfter = ({ thread, message_id }: MailHead): string =>
  threadOf([...thread.split(' '), message_id])
