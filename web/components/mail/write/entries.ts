import { longestEntry } from '@common/wire/mail'

// Recipients as their fields hold them: mail addresses, or "[code]name" for users of the platform.

export interface Person {
  code: string
  name: string
}

export interface Contact {
  email: string
  name: string
}

export const personEntry = ({ code, name }: Person) => `[${code}]${name}`

export const split = (text: string | undefined): string[] => (text ? text.split(',').filter(Boolean) : [])

const address = /\w[-\w.+]*@(?:[A-Za-z0-9][-A-Za-z0-9]+\.)+[A-Za-z]{2,14}/

/** Whether an entry can stay. Until the users have loaded, all that look like one can. */
export function isEntry(entry: string, isInternal: boolean, persons: readonly Person[] | undefined): boolean {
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

/** The entries of a typed or pasted text. Names in quotation marks may hold commas, which join entries. */
export function typedEntries(text: string): string[] {
  const parts = text.match(/(?:"[^"]*"|[^,;，；、\n"])+/g) ?? []
  return parts
    .map((part) => part.split(' ').map(plainAddress).join(' ').replaceAll(',', ' ').trim())
    .filter(Boolean)
}

export interface Suggestion {
  entry: string
  /** Whose address it is. */
  name?: string
}

const mostSuggestions = 50

/** Whom a typed text may mean: a part of the code or address, or of the name. */
export function suggest(
  typed: string,
  isInternal: boolean,
  persons: readonly Person[] = [],
  contacts: readonly Contact[] = [],
): Suggestion[] {
  const query = typed.trim().toLowerCase()
  const isMeant = (...texts: string[]) => texts.some((text) => text.toLowerCase().includes(query))
  const found: Suggestion[] = isInternal
    ? persons
        .filter(({ code, name }) => isMeant(code, name))
        .map((person) => ({ entry: personEntry(person) }))
    : contacts
        .filter(({ email, name }) => isMeant(email, name))
        .map(({ email, name }) => ({ entry: email, name }))
  return found.slice(0, mostSuggestions)
}

/** Whether a typed text is somebody's whole code or name. */
export function isExactly({ entry, name }: Suggestion, text: string): boolean {
  return name === text || entry.startsWith(`[${text}]`) || entry.endsWith(`]${text}`)
}
