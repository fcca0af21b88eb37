import type { LetterGroup, Person } from '@common/wire/contact'
import { pagedList } from '@shell/kit/list'
import { failureOf, getUserInfo, postasync, succeeded } from '@shell/lib/server'

/** The company's people as the server groups them. `list.rows` are the groups that are shown. */
export function useContacts() {
  let everyone: LetterGroup[] = []
  let people: Person[] = []

  const list = pagedList<LetterGroup>(async () => {
    const reply = await postasync<Person[]>('GetContactList', { userinfo: getUserInfo() })
    if (!reply.result1 && !succeeded(reply)) throw new Error(failureOf(reply))
    people = reply.result ?? []
    everyone = (reply.result1 as LetterGroup[] | undefined) ?? []
    return { rows: everyone, isLast: true }
  })

  return {
    list,
    search(text: string): void {
      list.rows = text ? groupsWith(everyone, text) : everyone
    },
    find: (code: string): Person | undefined => people.find(({ ccode }) => ccode === code),
  }
}

const groupsWith = (groups: LetterGroup[], text: string): LetterGroup[] =>
  groups
    .map(({ letter, data }) => ({ letter, data: data.filter(({ name }) => name.includes(text)) }))
    .filter(({ data }) => data.length)
