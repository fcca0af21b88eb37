import { nextTick, shallowRef, toRaw, watch } from 'vue'
import type { FormParameter } from '@common/wire/form'
import { isUnsaved } from '@/lib/unsaved'
import type { Host, Row } from './host'

/** Whether a default has another value on another day. */
export const isOfTheDay = (text: unknown): boolean =>
  typeof text === 'string' && /@@(login)?(year|month|day|curdate|date)/.test(text)

/** Enters what has another default `now`, but for what somebody has set since it had the one `before`; gives the names. */
export function renewDefaults(record: Row, before: Row, now: Row): string[] {
  const names = Object.keys(now).filter((name) => now[name] !== before[name] && record[name] === before[name])
  for (const name of names) record[name] = now[name]
  return names
}

/** Has an entry hold what `read` gives whenever somebody looks, until it is set. The answer tells whether it has been. */
function keepCurrent(record: Row, name: string, read: () => unknown): () => boolean {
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
  return () => Object.getOwnPropertyDescriptor(toRaw(record), name)?.get !== read
}

/** Until somebody sets it, a filter has its default of each new day, and all goes on as if a user had chosen that. */
export function followDay(host: Host, filters: Row, name: string, read: () => unknown): void {
  const { form } = host
  const shown = shallowRef(read())
  const isSet = keepCurrent(filters, name, () => shown.value)
  let day = form.loginInfo.curDate
  // Scripts and lists would disturb whoever writes a record beside it.
  const due = () => (isUnsaved(form) ? day : form.loginInfo.curDate)
  const goOn = async (today: string) => {
    day = today
    const next = read()
    if (isSet() || next === shown.value) return
    shown.value = next
    form.valueChanged(name, next)
    // The form's script may set other filters by this one.
    await nextTick()
    form.followFilter(name, { sys_auto: '1' })
  }
  host.scope.run(() => watch(due, goOn))
}

/** A page may stay open for weeks: a parameter that nobody has given goes on with the day, and the filter that it fills. */
export function enterParameter(
  host: Host,
  { cparaname: name, cdefvalue }: FormParameter,
  fillsFilter: boolean | undefined,
  read: () => unknown,
): void {
  if (!isOfTheDay(cdefvalue)) return
  keepCurrent(host.datapara, name, read)
  if (fillsFilter) followDay(host, host.filterdata, name, read)
}

/** Has a filter begin with the parameter of its name, which may go on with the day. */
export function fillFromParameter({ datapara, form }: Host, name: string): void {
  const value = datapara[name]
  if (isKeptCurrent(datapara, name)) followDay(form, form.filterdata, name, () => datapara[name])
  else form.filterdata[name] = typeof value === 'string' ? form.transLateValue(value) : value
}

/** What an entry was set to: for one that is kept current, that it is. */
export const settingOf = (record: Row, name: string): unknown => {
  const { get, value } = Object.getOwnPropertyDescriptor(toRaw(record), name) ?? {}
  return get ?? value
}

const isKeptCurrent = (record: Row, name: string) => typeof settingOf(record, name) === 'function'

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
    renewDefaults(record, given, next)
    given = { ...next }
  }
  host.scope.run(() => watch(() => host.form.loginInfo.curDate, renew))
  return record
}
