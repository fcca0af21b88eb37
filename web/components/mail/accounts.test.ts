// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { keptPassword, type MailAccount } from '@common/wire/mail'
import { toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { askUser } from '@/lib/session'
import { createAccounts } from './accounts'

vi.mock('@/lib/messages')
vi.mock('@/lib/session')
// Only the call itself is replaced; the module's own handling of replies still runs.
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/** A server that keeps accounts; `loses` names the operation whose answers don't arrive. */
let stored: { id: string; email: string }[]
let loses: string

beforeEach(() => {
  stored = []
  loses = ''
  vi.mocked(askUser).mockResolvedValue({ bsuc: true, result: { opercode: 'li' } })
  vi.mocked(callOperation).mockImplementation(async (name, values) => {
    if (name === 'sysrun_savemailaccount') {
      const account = JSON.parse(String(values?.data)) as { id: string; email: string }
      // An account without an id gets the next number, so saving it twice without taking over that
      // id shows up as a second row.
      if (account.id) stored = stored.map((one) => (one.id === account.id ? account : one))
      else stored.push({ ...account, id: String(stored.length + 1) })
    }
    // Thrown after the storing, so the account is kept although the caller sees a failure.
    if (name === loses) throw new TransportError('lost')
    return { bsuc: true, result: stored }
  })
})

test('an address names the servers, and SSL their ports', async () => {
  const accounts = createAccounts()
  await accounts.start()
  // The space at the end has to go before the domain is taken, or it would end up in the server
  // names.
  accounts.mailinfo.email = 'li@firma.cn '
  accounts.addressChanged()
  expect(accounts.mailinfo).toMatchObject({
    ...{ email: 'li@firma.cn', opercode: 'li', pop3: 'imap.firma.cn', smtp: 'smtp.firma.cn' },
    ...{ popport: 993, smtpport: 465 },
  })
  accounts.setSsl('pop', false)
  accounts.setSsl('smtp', false)
  expect(accounts.mailinfo).toMatchObject({ popssl: 'false', popport: 143, smtpport: 25 })

  // The password is still blank, which is enough for the warning. The missing id isn't what
  // counts: test() fills that in before it looks for gaps.
  await accounts.test()
  expect(toast.warning).toHaveBeenLastCalledWith('请填写完整信息')
})

test.each(['', 'sysrun_getmailaccount', 'sysrun_savemailaccount'])(
  'a new account that is saved again is stored once, also when the answer of "%s" was lost',
  async (operation) => {
    const accounts = createAccounts()
    await accounts.start()
    accounts.mailinfo.email = 'li@firma.cn'
    // Set after start(), so that the first listing arrives and only the first save meets the loss.
    loses = operation
    await accounts.save()
    loses = ''
    accounts.mailinfo.smtp = 'mail.firma.cn'
    // After a loss, this save lists the accounts first, finds the address and takes over id 1, so
    // the new smtp replaces the row.
    await accounts.save()
    expect(stored).toMatchObject([{ id: '1', smtp: 'mail.firma.cn' }])
  },
)

test('the next address typed into the form adds another account', async () => {
  const accounts = createAccounts()
  await accounts.start()
  // Forgets the calls made so far but keeps the implementation, so only the two saves below are
  // counted.
  vi.mocked(callOperation).mockClear()
  for (const email of ['li@firma.cn', 'li@privat.cn']) {
    // In the second round the form still holds the id of the first account; save() drops it
    // because the address differs from the one just added.
    accounts.mailinfo.email = email
    await accounts.save()
  }
  const saves = vi.mocked(callOperation).mock.calls.filter(([name]) => name === 'sysrun_savemailaccount')
  expect(new Set(saves.map(([, values]) => values?.newid)).size).toBe(2)

  // edit() forgets which address was added last, so a new address now changes this account and
  // keeps its id.
  accounts.edit(accounts.maillist[1] as MailAccount)
  accounts.mailinfo.email = 'li@neu.cn'
  await accounts.save()
  expect(stored).toMatchObject([{ email: 'li@firma.cn' }, { email: 'li@neu.cn' }])
})

test('the dots of a stored password never become part of a new one', () => {
  const accounts = createAccounts()
  // Typing behind the dots and typing over them must both leave just the new character.
  for (const typed of [`${keptPassword}a`, 'a']) {
    accounts.mailinfo.emailpwd = keptPassword
    accounts.setPassword(typed)
    expect(accounts.mailinfo.emailpwd).toBe('a')
  }
  // Deleting one dot leaves a shorter run of dots, which must not be stored as a password.
  accounts.mailinfo.emailpwd = keptPassword
  accounts.setPassword(keptPassword.slice(1))
  expect(accounts.mailinfo.emailpwd).toBe('')
})
