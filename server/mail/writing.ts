/*
 * Saves and sends what people write, and keeps their signatures. For a mail the text is stored
 * first; the operation then finds the mail's key, compares the request with what stands under that
 * key, and stores the draft that names the text. Sending goes through the same draft and then
 * delivers it inside or outside. Requests may come twice, so a mail that went out is compared, not
 * sent again.
 */
import { wentOn, type MailMessage, type MailSignature } from '../../common/wire/mail'
import { textOf } from '../core/call'
import type { Db } from '../core/database'
import { onceAtATime } from '../core/once-at-a-time'
import { operation, record, refuse, reply, text, type CallContext, type ValuesOf } from '../core/operation'
import { megabyte } from '../core/quota'
import { storeRow } from '../core/rows'
import {
  checkNotSending,
  dropAbandoned,
  fileChanges,
  keyOf,
  readMail,
  storeDraft,
  type WrittenMail,
} from './drafts'
import { deliverInside } from './internal'
import { deliverOutside } from './outside'
import { isSending, sending } from './sending'
import { knownMail, ownMail, type MailHead } from './store'
import { contentOf, withTexts } from './texts'

const written = {
  data: record,
  savetype: text,
  editkey: text,
  basekey: text,
  copytype: text,
  files: (value: string, name: string) => (value ? record(value, name) : undefined),
}

/** Pictures stand in the text. */
const ofMail = { fields: written, right: 'user', bodyLimit: 40 * megabyte, changes: 'again' } as const

/** Has the text stored before anything else: that takes its time, and the rest is one step. */
const withWritten =
  <Result>(work: (sent: WrittenMail, context: CallContext) => Promise<Result>) =>
  ({ data, savetype, ...keys }: ValuesOf<typeof written>, context: CallContext): Promise<Result> => {
    // Stands before withTexts, so a mail that cannot be read fails before any text is written.
    const mail = readMail(data)
    // When the promise of `work` settles, withTexts deletes a text that no mail names. So `work`
    // must have awaited the storing of its draft by then; if it refuses before that, its text goes
    // again by itself.
    return withTexts(context.db, [mail.content], ([text]) =>
      work({ mail, text, isCopy: savetype === '1', ...keys }, context),
    )
  }

export const writingOperations = [
  operation(
    'savemail',
    ofMail,
    withWritten(async (sent, context) => {
      const key = keyOf(sent, context)
      checkNotSending(key)
      const own = ownMail(context.db, context.user, key)
      // Only an unchanged mail is refused here. One that differs from what was sent goes on to
      // storeDraft.
      if (own?.folder === 'sent' && (await isSame(own, sent, context)))
        refuse('这封邮件先前已经发送成功，不需要再保存')
      await storeDraft(sent, key, context)
      // By now this mail is none of them, however long its page was open.
      await dropAbandoned(context)
      return sent.isCopy ? key : reply({})
    }),
  ),

  // No answer is kept: whoever sends it again may be told that nobody knows whether it went out.
  operation(
    'sendmail',
    { ...ofMail, changes: undefined, changesUnnamed: true },
    withWritten(async (sent, context) => {
      const key = keyOf(sent, context)
      const own = ownMail(context.db, context.user, key)
      if (own?.folder === 'sent') return checkIsSame(own, sent, context)
      // Has to be asked before the wait below: afterwards this request could not tell whether the
      // mail was already on its way when it came.
      const isRepeat = isSending(key)
      // The result is not used: the call is here for what it refuses, before any waiting.
      if (isRepeat) knownMail(context.db, context.user, key)
      await onceAtATime(sending, key, () => send(sent, key, context))
      // The row is read again, as the sending has changed what is stored. If the title was "A" in
      // the request under way and is "B" in this one, the answer is the refusal with wentOn, not a
      // success.
      return isRepeat ? checkIsSame(knownMail(context.db, context.user, key), sent, context) : reply({})
    }),
  ),

  operation('gettmp', { right: 'user' }, (_, { db, user }) =>
    db.one<Omit<MailSignature, 'copercode'>>(
      'select content as ctemplate, active as bactive from mail_signatures where person = ?',
      user.code,
    ),
  ),
  operation(
    'savetmp',
    { fields: { data: record }, right: 'user', changes: 'again', bodyLimit: 10 * megabyte },
    ({ data }, { db, user }) => {
      // Whatever is not '0' counts as active, a missing value too.
      const active = textOf(data.bactive) === '0' ? '0' : '1'
      storeRow(db, 'mail_signatures', { person: user.code }, { active, content: textOf(data.ctemplate) })
    },
  ),
]

const isSame = async (stored: MailHead, written: WrittenMail, context: CallContext) =>
  (await isSameText(written.mail, stored, context.db)) && !fileChanges(written, stored.id, context)

/**
 * The short fields come first, and `&&` stops at the first difference, so the stored text is read
 * only when the rest agrees. A mail with innermail '1' is stored with an empty account, whatever
 * its mailfrom says.
 */
const isSameText = async (mail: MailMessage, stored: MailHead, db: Db) =>
  stored.account === (mail.innermail === '1' ? '' : mail.mailfrom) &&
  stored.recipients === mail.mailto &&
  stored.copies === mail.mailcc &&
  stored.title === mail.title &&
  (await contentOf(db, stored)) === mail.content

/** The page that got no answer sends its mail again. */
async function checkIsSame(stored: MailHead, sent: WrittenMail, context: CallContext) {
  if (await isSame(stored, sent, context)) return reply({})
  return refuse('这封邮件先前已经发送成功，之后的修改没有发送', {
    result: wentOn,
  })
}

/**
 * Delivery works from the row read back after storing, not from the request, so what goes out is
 * what later repeats are compared with.
 */
async function send(written: WrittenMail, key: string, context: CallContext): Promise<void> {
  await storeDraft(written, key, context)
  const mail = knownMail(context.db, context.user, key)
  await (mail.internal ? deliverInside(mail, context) : deliverOutside(mail, context))
}
