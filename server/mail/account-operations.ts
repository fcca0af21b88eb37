/*
 * Lets users list, save, test and delete their own mail accounts. Saving and testing both read the
 * sent data through readAccount, but only saving goes on to saveAccount, which checks and writes
 * in one transaction. After a save or a real deletion, stopFetching gets the account's id. The
 * list carries a placeholder instead of the password, and readAccount takes that placeholder back
 * as "keep the stored one".
 */
import { foldCase } from '../../common/fold-case'
import { say } from '../../common/sentence'
import { keptPassword, type MailAccount } from '../../common/wire/mail'
import type { Db } from '../core/database'
import { madeOnce, making } from '../core/made-once'
import { operation, record, refuse, required, unread } from '../core/operation'
import { storeRow } from '../core/rows'
import { accountsOf, flag, readAccount, type AccountRow } from './accounts'
import { moveNotes } from './mailbox-notes'
import { checkFetching, stopFetching } from './receive'
import { serverAt } from './servers'

export const mostAccounts = 20

/**
 * Flags go out as the texts that readAccount compares with. The autodel column already holds such
 * a text, so it is compared first: flag('false') would give 'true'.
 */
const sentAccount = (account: AccountRow): MailAccount => ({
  id: account.id,
  opercode: account.owner,
  email: account.email,
  defaccount: flag(account.is_default),
  emailpwd: keptPassword,
  pop3: account.fetch_host,
  popssl: flag(account.fetch_ssl),
  popport: account.fetch_port,
  smtp: account.send_host,
  smtpssl: flag(account.send_ssl),
  smtpport: account.send_port,
  autodel: flag(account.autodel === 'true'),
})

const data = { fields: { data: record }, right: 'user' } as const

export const accountOperations = [
  operation('sysrun_getmailaccount', { fields: { code: unread }, right: 'user' }, (_, { db, user }) =>
    accountsOf(db, user).map(sentAccount),
  ),
  operation(
    'sysrun_savemailaccount',
    { fields: { data: record, ...making }, right: 'user', changes: 'again' },
    ({ data, ...sent }, context) => {
      const save = (made?: string) => {
        const account = readAccount(data, context, made)
        saveAccount(account, context.db)
        return account.id
      }
      // A sent id makes a repeat harmless, as it updates the same row. Without one, a repeat would
      // draw a new id and be refused for its own address, so madeOnce hands save the id made
      // earlier.
      stopFetching(data.id ? save() : madeOnce(sent, context, save))
    },
  ),
  operation('sysrun_testmailaccount', data, async ({ data }, context) => {
    const account = readAccount(data, context)
    checkFetching(account)
    const closing = new AbortController()
    // Aborts the signal whether opening worked or failed; a failure still passes through, and
    // sending is not tried then.
    await serverAt(account.fetch_host)
      .open(account, context, closing.signal)
      .finally(() => {
        closing.abort()
      })
    await serverAt(account.send_host).testSending(account, context)
  }),
  operation(
    'sysrun_deletemailaccount',
    { fields: { mailid: required }, right: 'user', changes: 'again' },
    ({ mailid }, { db, user }) => {
      // The owner condition makes another user's id delete nothing, and a repeated call ends
      // quietly with no changes.
      const { changes } = db.run('delete from mail_accounts where id = ? and owner = ?', mailid, user.code)
      if (changes) stopFetching(mailid)
    },
  ),
]

function saveAccount(account: AccountRow, db: Db): void {
  const { id, owner, email } = account
  db.transaction(() => {
    const others = db.all<AccountRow>('select * from mail_accounts where owner = ? and id <> ?', owner, id)
    if (others.some((other) => foldCase(other.email) === foldCase(email))) refuse('该邮箱账号已存在')
    // The account itself is not among the others: changing the twentieth finds 19 and passes,
    // adding a twenty-first finds 20.
    if (others.length >= mostAccounts) refuse(say`邮箱账号最多 ${mostAccounts} 个`)
    // Must be read before the row is stored. A new account has no former address and falls back to
    // its own, so nothing is moved below. A change of letter case alone leaves the notes but still
    // renames the account in the mails.
    const former = db.value('select email from mail_accounts where id = ?', id) ?? email
    if (foldCase(former) !== foldCase(email)) moveNotes(db, account, former)
    // Answers to what came to the former address go out from this account.
    if (former !== email)
      db.run('update mails set account = ? where owner = ? and account = ?', email, owner, former)
    // Clears the flag on all rows of the owner, this one included, so it has to come before
    // storeRow sets it again.
    if (account.is_default) db.run('update mail_accounts set is_default = 0 where owner = ?', owner)
    storeRow(db, 'mail_accounts', { id }, { ...account })
  })
}
