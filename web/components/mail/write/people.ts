import { computed, shallowReactive } from 'vue'
import type { OpReply } from '@common/reply'
import type { Contact, Colleague } from '@common/wire/mail'
import { resultRows } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import type { HostFeature } from '@/components/host'
import { callMail } from '../request'
import type { DraftState, PeopleField } from './draft'
import {
  isEntry,
  isNamed,
  meantBy,
  personEntry,
  separator,
  suggestContact,
  suggestPerson,
  typedEntries,
  type Suggestion,
} from './entries'

/** Who writes and who may be written to. */
export interface People {
  /** "1" for a new mail. */
  bwritenew: '0' | '1'
  myaccount: { email: string; defaccount: string }[]
  /** Known when the accounts have loaded: without one, a mail can only go to colleagues. */
  hasNoAccount: boolean
  /** The address book; absent until it has loaded. */
  mycontactdata: Contact[] | undefined
  /** The platform's users; absent until they have loaded. */
  persondata: Colleague[] | undefined
  loadPeople(): void
  /** The default account, unless the mail names another. It may name none, or one that is gone. */
  chooseSender(): void

  /**
   * Makes recipients of what was typed, as soon as the list of people is there. What names nobody, or several people,
   * stays in the field.
   */
  takeTyped(field: PeopleField): Promise<void>
  setInner(isInternal: boolean): void
  setPeople(field: PeopleField, entries: readonly string[]): void
  isRecipient(entry: string): boolean
  /** Everybody whom a mail of this kind can go to; absent until the list has loaded. */
  everybody: Suggestion[] | undefined
  /** They are on their way. */
  isLoadingPeople: boolean
  suggest(typed: string): Suggestion[]
  /** The people whose name this is. */
  named(typed: string): Suggestion[]

  /** The list that a picker fills, while one is open. */
  pertype: '' | 'rec' | 'cc'
  /** What the person picker has written. */
  personsel: Colleague[]
  /** Adds entries of a picker to its list. */
  addPicked(entries: readonly string[]): void
  afterRefer(reftype: string | undefined, row: Colleague): void
  addRow(gridname: string, count: number): Colleague[]
}

const mostSuggestions = 50

export const people: HostFeature<People, DraftState> = (host) => {
  async function load<Row>(reply: Promise<OpReply<Row[]>>, take: (rows: Row[]) => void): Promise<void> {
    try {
      take(resultRows(await reply))
    } catch (error) {
      tellFailure(error)
    }
  }

  const lists = {
    person: () => load(callMail('person', {}), (rows) => (host.persondata = rows)),
    mycontact: () => load(callMail('mycontact', {}), (rows) => (host.mycontactdata = rows)),
  }
  const loading = shallowReactive<Partial<Record<keyof typeof lists, Promise<void>>>>({})
  /** Once at a time, and again after a failure. */
  const loadList = (name: keyof typeof lists) =>
    (loading[name] ??= lists[name]().finally(() => delete loading[name]))

  const isInternal = () => host.mailinfo.innermail === '1'
  const listName = () => (isInternal() ? 'person' : 'mycontact')

  function takeKnown(field: PeopleField): void {
    const typed = host.typed[field]
    const left: string[] = []
    for (const part of typedEntries(typed)) {
      const [person, another] = host.named(part)
      if (host.isRecipient(part)) host.setPeople(field, [...host.mailinfo[field], part])
      else if (person && !another) host.setPeople(field, [...host.mailinfo[field], person.entry])
      else left.push(part)
    }
    // Whoever goes on typing begins another name.
    if (left.length && separator.test(typed.trimEnd().slice(-1))) left.push('')
    host.typed[field] = left.join(',')
  }

  function takeAccounts(accounts: People['myaccount']): void {
    host.myaccount = accounts
    host.hasNoAccount = !accounts.length
    host.chooseSender()
  }

  return {
    bwritenew: '1',
    myaccount: [],
    hasNoAccount: false,
    mycontactdata: undefined,
    persondata: undefined,
    chooseSender() {
      const { myaccount: accounts, hasNoAccount, mailinfo } = host
      const areLoaded = accounts.length > 0 || hasNoAccount
      if (!areLoaded || accounts.some(({ email }) => email === mailinfo.mailfrom)) return
      const account = accounts.find(({ defaccount }) => defaccount === 'true') ?? accounts[0]
      mailinfo.mailfrom = account?.email ?? ''
      host.kept = { ...host.kept, mailfrom: mailinfo.mailfrom }
    },
    loadPeople() {
      void load(callMail('myaccount', {}), takeAccounts)
      void loadList('mycontact')
      void loadList('person')
    },

    async takeTyped(field) {
      takeKnown(field)
      const typed = host.typed[field]
      if (!typed || host.everybody) return
      await host.pending.during(() => loadList(listName()))
      // Somebody may be typing on.
      if (host.typed[field] === typed) takeKnown(field)
    },
    setInner(isInternal) {
      host.typed = { mailto: '', mailcc: '' }
      Object.assign(host.mailinfo, { innermail: isInternal ? '1' : '0', mailto: [], mailcc: [] })
    },
    setPeople(field, entries) {
      host.mailinfo[field] = [...new Set(entries)]
    },
    isRecipient: (entry) => isEntry(entry, isInternal(), host.persondata),
    everybody: computed(() =>
      isInternal() ? host.persondata?.map(suggestPerson) : host.mycontactdata?.map(suggestContact),
    ),
    isLoadingPeople: computed(() => !host.everybody && Boolean(loading[listName()])),
    suggest: (typed) => meantBy(typed, host.everybody ?? []).slice(0, mostSuggestions),
    named: (typed) => (host.everybody ?? []).filter((one) => isNamed(one, typed)),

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
