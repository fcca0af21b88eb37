import { Window } from 'happy-dom'

/**
 * For tests in which the client's hosts talk to a server in the same process. The server needs what Node.js has, so the
 * page gives only what is missing there. Import it before anything else.
 */
const page = new Window({ url: 'http://server/' })
for (const name of Object.getOwnPropertyNames(page)) {
  if (name in globalThis) continue
  Object.defineProperty(globalThis, name, { value: page[name as never], configurable: true, writable: true })
}
Object.assign(globalThis, { window: globalThis })
