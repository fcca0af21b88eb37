import { toRaw, watch } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { isUnsaved } from '@/lib/unsaved'
import type { Host, Row } from './host'

/** Whether a default has another value on another day. */
export const isOfTheDay = (text: unknown): boolean =>
  typeof text === 'string' && /@@(login)?(year|month|day|curdate|date)/.test(text)

/** Has an entry hold what `read` gives whenever somebody looks, until it is set. */
export function keepCurrent(record: Row, name: string, read: () => unknown): void {
  record[name] = read()
  Object.defineProperty(toRaw(record), name, {
    configurable: true,
    enumerable: true,
    get: read,
    set(this: Row, value: unknown) {
      const plain = { configurable: true, enumerable: true, writable: true, value }
      Object.defineProperty(toRaw(this), name, plain)
    },
  })
}

/** Filters go on with the day, and their lists with them. What is entered keeps what it shows. */
export function enterDefault(
  host: Host,
  record: Row,
  { field = '', isfilter, options }: ControlDescriptor,
  read: () => unknown,
): void {
  if (!isOn(isfilter) || !isOfTheDay(options?.defaultValue)) return void (record[field] = read())
  keepCurrent(record, field, read)
  let listed = host.form.loginInfo.curDate
  // Lists wait until the record beside them is stored or given up.
  const due = () => (isUnsaved(host.form) ? listed : host.form.loginInfo.curDate)
  const follow = (day: string) => {
    listed = day
    host.form.followFilter(field, { sys_auto: '1' })
  }
  host.scope.run(() => watch(due, follow))
}

const onNewDay = (host: Host, work: () => unknown) =>
  host.scope.run(() => watch(() => host.form.loginInfo.curDate, work))

/** A copy whose entries stay current where those of the record are. */
export const copyCurrent = (record: object): Row =>
  Object.defineProperties({}, Object.getOwnPropertyDescriptors(toRaw(record)))

const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What an expression gives: read anew on each new day, but for the entries that somebody has set since. */
export function readEachDay(host: Host, read: () => unknown): unknown {
  const record = read()
  if (!isRecord(record)) return record
  let given = { ...record }
  const renew = () => {
    const next = read()
    // The expression may name a record that the page keeps itself.
    if (!isRecord(next) || toRaw(next) === toRaw(record)) return
    for (const [name, value] of Object.entries(next)) if (record[name] === given[name]) record[name] = value
    given = { ...next }
  }
  onNewDay(host, renew)
  return record
}
