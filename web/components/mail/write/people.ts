import { resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import type { HostFeature } from '@/components/host'
import { callMail } from '../request'
import type { DraftState } from './draft'
import { isEntry, personEntry, suggest, type Contact, type Person, type Suggestion } from './entries'

export type PeopleField = 'mailto' | 'mailcc'

/** Who writes and who may be written to. */
export interface People {
  /** "1" for a new mail, whose sender is the default account. */
  bwritenew: '0' | '1'
  myaccount: { email: string; defaccount: string }[]
  /** The address book. */
  mycontactdata: Contact[]
  /** The platform's users; absent until they have loaded. */
  persondata: Person[] | undefined
  loadPeople(): void

  /** What was typed into a field and is no recipient. */
  typed: Record<PeopleField, string>
  setInner(isInternal: boolean): void
  /** Takes a changed list over, without what is no recipient. */
  setPeople(field: PeopleField, entries: readonly string[]): void
  isRecipient(entry: string): boolean
  suggest(typed: string): Suggestion[]

  /** The list that a picker fills, while one is open. */
  pertype: '' | 'rec' | 'cc'
  /** What the person picker has written. */
  personsel: Person[]
  /** Adds entries of a picker to its list. */
  addPicked(entries: readonly string[]): void
  afterRefer(reftype: string | undefined, row: Person): void
  addRow(gridname: string, count: number): Person[]
}

export const people: HostFeature<People, DraftState> = (host) => {
  async function load<Row>(operation: string, take: (rows: Row[]) => void): Promise<void> {
    try {
      take(resultRows(await callMail<Row[]>(operation)))
    } catch (error) {
      tellFailure(error)
    }
  }

  function takeAccounts(accounts: People['myaccount']): void {
    host.myaccount = accounts
    if (host.bwritenew !== '1' || host.mailinfo.mailfrom) return
    const account = accounts.find(({ defaccount }) => defaccount === 'true') ?? accounts[0]
    const mailfrom = account?.email ?? ''
    host.kept = { ...host.kept, mailfrom }
    host.mailinfo.mailfrom = mailfrom
  }

  return {
    bwritenew: '1',
    myaccount: [],
    mycontactdata: [],
    persondata: undefined,
    loadPeople() {
      void load('myaccount', takeAccounts)
      void load<Contact>('mycontact', (rows) => (host.mycontactdata = rows))
      void load<Person>('person', (rows) => (host.persondata = rows))
    },

    typed: { mailto: '', mailcc: '' },
    setInner(isInternal) {
      host.typed = { mailto: '', mailcc: '' }
      Object.assign(host.mailinfo, { innermail: isInternal ? '1' : '0', mailto: [], mailcc: [] })
    },
    setPeople(field, entries) {
      host.mailinfo[field] = [...new Set(entries)].filter((entry) => host.isRecipient(entry))
    },
    isRecipient: (entry) => isEntry(entry, host.mailinfo.innermail === '1', host.persondata),
    suggest: (typed) => suggest(typed, host.mailinfo.innermail === '1', host.persondata, host.mycontactdata),

    pertype: '',
    personsel: [],
    addPicked(entries) {
      const list = host.mailinfo[host.pertype === 'cc' ? 'mailcc' : 'mailto']
      for (const entry of entries) if (!list.includes(entry)) list.push(entry)
    },
    afterRefer: (_reftype, row) => host.addPicked([personEntry(row)]),
    addRow(_gridname, count) {
      for (let added = 0; added < count; added++) host.personsel.push({ code: '', name: '' })
      return host.personsel
    },
  }
}
