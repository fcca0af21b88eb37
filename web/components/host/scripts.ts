import { watch } from 'vue'
import { isOn, type FormSettings } from '@common/design'
import { md5 } from '@/lib/format/digest'
import {
  compileEvent,
  compileEvents,
  type EventMethods,
  type EventOptions,
  type EventScript,
} from '@/lib/scripts/events'
import { laterFormEvents, scanEvent, watchEvent } from './events'
import type { Host } from './host'
import { enterScanner } from './scanner'

/**
 * The one road for stored scripts of whatever lives on a host: the record waits for those that follow what its user does,
 * and each works on its own record, however late.
 */
export const scriptsOn = <const Events extends readonly EventScript[]>(
  form: Host | null | undefined,
  events: Events,
  settings: object,
  options: Omit<EventOptions, 'ledger'>,
): EventMethods<Events> => compileEvents(events, settings, { ...options, ledger: form?.pending })

const runAs = (host: Host): EventOptions => ({
  owner: host.controls.form.title || host.formid,
  host,
  ledger: host.pending,
})

/** Makes stored scripts members of the host, as which they run. */
export function addScripts(host: Host, events: readonly EventScript[], settings: object): void {
  Object.assign(host, compileEvents(events, settings, runAs(host)))
}

/** All that a form's settings make happen later: scanned codes, watches and the other event scripts. */
export function addLaterScripts(host: Host, settings: FormSettings): void {
  const onScan = compileEvent(scanEvent, settings, runAs(host))
  if (onScan) enterScanner(host, onScan)
  addWatches(host, settings.watchs)
  addScripts(host, laterFormEvents, settings)
}

/** Runs a script whenever something in the host changes. */
interface FormWatch {
  /** Paths from the host on, joined by ",". */
  field?: string
  code?: string
  deep?: unknown
}

function addWatches(host: Host, watches: unknown): void {
  if (!Array.isArray(watches)) return
  for (const { field = '', code, deep } of watches as FormWatch[]) {
    const made = compileEvents([watchEvent], { field, code, digest: md5(field) }, runAs(host))
    const [name = '', script] = Object.entries(made)[0] ?? []
    if (!script) continue
    // Scripts call a watch by its name; of several on one field the first has it.
    if (!(name in host)) Object.assign(host, { [name]: script })
    // Scripts say "this.form.data", and so do some who name what is watched.
    const paths = field.split(',').flatMap((path) => path.trim().replace(/^this\./, '') || [])
    host.scope.run(() => {
      for (const path of paths) {
        watch(
          () => valueAt(host, path),
          (value, before) => host.runWhenReady(() => script(value, before)),
          { deep: isOn(deep) },
        )
      }
    })
  }
}

function valueAt(host: Host, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>(
      (value, name) =>
        typeof value === 'object' && value !== null ? Reflect.get(value, name, value) : undefined,
      host,
    )
}
