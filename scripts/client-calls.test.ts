import { expect, test } from 'vitest'
import { findOperation } from '../common/operations'
import { operations } from '../server/operations'
import { clientCalls } from './client-calls'

/** What the clients send for other servers of the platform: this one knows it, or has no use for it. */
const sentForOthers = {
  // The session names the user.
  getappmenulist1: ['userid'],
  sysrun_getmailaccount: ['code'],
  sysrun_savecount: ['usercode', 'username'],
  sysrun_savemystore: ['usercode', 'username'],
  sysrun_support: ['usercode', 'username'],
  // The task in `info`, or its version, names the rest.
  sysrun_backveryvoucher: ['version'],
  sysrun_flowvery: ['msgflag', 'version', 'verytype'],
  sysrun_saveflowcheck: ['vo'],
  sysrun_saveflowredirect: ['vo'],
  // All files lie in one store.
  sysrun_deletefile: ['atttype'],
  sysrun_getfiles: ['atttype', 'route'],
  // There is one menu.
  sysrun_getmenu: ['mcode'],
  // Nothing of this decides who may sign in.
  sysrun_login: ['addr', 'bclassic', 'bmobile', 'cip', 'devtype', 'isdebug', 'lang', 'logo', 'validate'],
}

test('the server declares every operation that its clients call, with the fields that they send', () => {
  const declarations = new Map(operations.map(({ name, declaration }) => [name, declaration]))
  const isRead = (field: string) => (name: string) => {
    const { fields = {}, takesRest, userinfo } = declarations.get(name) ?? {}
    return takesRest || field in fields || field === 'sys_auto' || (userinfo && field === 'userinfo')
  }
  const undeclared: string[] = []
  const unaddressed = new Set<string>()
  const unread: Record<string, string[]> = {}
  for (const { place, names, fields } of clientCalls()) {
    if (!names.length) undeclared.push(place)
    for (const name of names) {
      if (!declarations.has(name)) undeclared.push(`${name}, ${place}`)
      if (place.startsWith('web/') && !findOperation(name)) unaddressed.add(name)
      // Where a call has several names, a field may belong to one of them.
      const others = fields.filter((field) => !names.some(isRead(field)))
      if (others.length) unread[name] = [...new Set([...(unread[name] ?? []), ...others])].sort()
    }
  }
  expect(undeclared).toEqual([])
  // It is posted without a name.
  expect([...unaddressed]).toEqual(['SendWxMessage'])
  expect(unread).toEqual(sentForOthers)
}, 120_000)
