/*
 * Loads the whole directory in one request and keeps it beside the search text, so a new search
 * filters the kept groups without asking the server. Reloads and searches go through the same
 * filter, which drops groups that it leaves empty.
 */
import type { LetterGroup, Person } from '@common/wire/contact'
import { pagedList } from '@shell/kit/list'
import { failureOf, getUserInfo, postasync, succeeded } from '@shell/lib/server'

/** The company's people as the server groups them. `list.rows` are the groups that are shown. */
export function useContacts() {
  let everyone: LetterGroup[] = []
  let people: ReadonlyMap<string, Person> = new Map()
  let searched = ''
  const found = () => (searched ? groupsWith(everyone, searched) : everyone)

  const list = pagedList<LetterGroup>(async () => {
    const reply = await postasync('GetContactList', { userinfo: getUserInfo() })
    // Groups count even where the reply does not report success. Throwing before the assignments
    // keeps the people and groups of the last load.
    if (!reply.result1 && !succeeded(reply)) throw new Error(failureOf(reply))
    people = new Map((reply.result ?? []).map((person) => [person.ccode, person]))
    everyone = reply.result1 ?? []
    return { rows: found(), isLast: true }
  })

  return {
    list,
    search(text: string): void {
      searched = text
      list.rows = found()
    },
    find: (code: string): Person | undefined => people.get(code),
  }
}

const groupsWith = (groups: LetterGroup[], text: string): LetterGroup[] =>
  groups
    .map(({ letter, data }) => ({ letter, data: data.filter(({ name }) => name.includes(text)) }))
    .filter(({ data }) => data.length)
