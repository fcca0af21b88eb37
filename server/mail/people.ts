import type { Contact } from '../../common/wire/mail'
import { foldCase } from '../../common/fold-case'
import { colleagues } from '../company/colleagues'
import { operation } from '../core/operation'
import { megabyte } from '../core/quota'
import { accountsOf } from './accounts'
import { addressesIn, isAddress } from './recipients'

/** In bytes: the lists of so many mails, the latest first. Together they are more than anybody looks through. */
const longestLists = megabyte

const hasSeveralCompanies = '(select count(*) from companies where closed = 0) > 1'

/** Whom a mail can go to, and from which address. */
export const peopleOperations = [
  operation('myaccount', { right: 'user' }, (_, { db, user }) =>
    accountsOf(db, user).map(({ email, is_default }) => ({ email, defaccount: String(Boolean(is_default)) })),
  ),

  operation('person', { right: 'user' }, (_, { db }) =>
    db
      .all<{ code: string; name: string; department: string }>(
        `select p.code, p.name, d.name || iif(${hasSeveralCompanies}, ' ' || c.name, '') as department
         from ${colleagues} p join departments d on d.code = p.department join companies c on c.code = d.company
         order by p.code`,
      )
      // Recipients are joined by ",".
      .map((person) => ({ ...person, name: person.name.replaceAll(',', ' ') })),
  ),

  // Colleagues, and everybody with whom the user has exchanged mails.
  operation('mycontact', { right: 'user' }, (_, { db, user }) => {
    const staff = db.all<Contact>(`select email, name from ${colleagues} where email <> '' order by code`)
    const senders = db
      .all<Contact>(
        `select sender as email, max(sender_name) as name from mails
       where owner = ? and folder = 'inbox' and internal = 0 and sender <> '' group by sender order by sender`,
        user.code,
      )
      .filter(({ email }) => isAddress(email))
    const lists = db.list(
      `select recipients || ',' || copies
       from (select id, sum(octet_length(recipients) + octet_length(copies)) over (order by time desc, id) as sum
             from mails where owner = ? and folder = 'sent' and internal = 0)
       join mails using (id) where sum <= ?`,
      user.code,
      longestLists,
    )
    const recipients = lists.flatMap(addressesIn).map((email): Contact => ({ email, name: '' }))
    const contacts = new Map<string, Contact>()
    for (const { email, name } of [...senders, ...recipients, ...staff]) {
      const known = contacts.get(foldCase(email))
      // Last come colleagues, under their own names whatever strangers write before their addresses.
      contacts.set(foldCase(email), { email, name: name || (known?.name ?? '') })
    }
    return [...contacts.values()]
  }),
]
