import type { Contact, Colleague } from '@common/wire/mail'
import { foldSearch } from '@common/search-words'
import { longestEntry } from '@common/wire/mail'

// Recipients as their fields hold them: mail addresses, or "[code]name" for users of the platform.

/** Entries are joined by ",". */
export const personEntry = ({ code, name }: Colleague) => `[${code}]${name.replaceAll(',', ' ')}`

export const split = (text: string | undefined): string[] => (text ? text.split(',').filter(Boolean) : [])

const address = /\w[-\w.+]*@(?:[A-Za-z0-9][-A-Za-z0-9]+\.)+[A-Za-z]{2,14}/

/** Whether an entry can stay. Until the users have loaded, all that look like one can. */
export function isEntry(
  entry: string,
  isInternal: boolean,
  persons: readonly Colleague[] | undefined,
): boolean {
  // The pattern takes very long for a very long text.
  if (entry.length > longestEntry) return false
  if (!isInternal) return address.test(entry)
  if (!entry.includes('[')) return false
  if (!persons) return /^\[[^\]]+\]/.test(entry)
  const code = entry.split(']')[0]?.replace('[', '')
  return persons.some((person) => person.code === code)
}

/** Input methods for Chinese write addresses in wide letters. */
const plainAddress = (word: string) => (/[@＠]/.test(word) ? word.normalize('NFKC') : word)

export const separator = /[,;，；]/

/** Whether what was just added to the end of a text ends a name. Those in quotation marks may hold commas. */
export function endsName(text: string, added: string): boolean {
  const plain = text.replace(/"[^"]*(?:"|$)/g, (quoted) => '"'.repeat(quoted.length))
  return separator.test(plain.slice(text.length - added.length))
}

/** The entries of a typed or pasted text. Names in quotation marks may hold commas, which join entries. */
export function typedEntries(text: string): string[] {
  const parts = text.match(/(?:"[^"]*"|[^,;，；、\n"])+/g) ?? []
  return parts
    .map((part) => part.split(' ').map(plainAddress).join(' ').replaceAll(',', ' ').trim())
    .filter(Boolean)
}

export interface Suggestion {
  entry: string
  name: string
  /** What the list shows beside the entry. */
  about: string
}

export const suggestPerson = (person: Colleague): Suggestion => ({
  entry: personEntry(person),
  name: person.name,
  about: person.department ?? '',
})

export const suggestContact = ({ email, name }: Contact): Suggestion => ({ entry: email, name, about: name })

/** Whom a typed text may mean: a part of the code or address, or of the name. Those whose whole name it is come first. */
export function meantBy(typed: string, everybody: readonly Suggestion[]): Suggestion[] {
  const query = foldSearch(typed.trim())
  const found = everybody.filter(({ entry, name }) =>
    [entry, name].some((text) => foldSearch(text).includes(query)),
  )
  return [...found.filter((one) => isNamed(one, typed)), ...found.filter((one) => !isNamed(one, typed))]
}

/** Whether a text is somebody's whole code, address or name. Several people may share a name. */
export function isNamed({ entry, name }: Suggestion, text: string): boolean {
  const typed = foldSearch(text.trim())
  const [address, own] = [foldSearch(entry), foldSearch(name)]
  return typed !== '' && ([address, own].includes(typed) || address.startsWith(`[${typed}]`))
}
