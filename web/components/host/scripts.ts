import { watch } from 'vue'
import { isOn, type FormSettings } from '@common/design'
import { md5 } from '@/lib/format/digest'
import { compileEvent, compileEvents, type EventOptions, type EventScript } from '@/lib/scripts/events'
import { laterFormEvents, scanEvent, watchEvent } from './events'
import type { Host } from './host'
import { enterScanner } from './scanner'

const runAs = (host: Host): EventOptions => ({
  owner: host.controls.form.title || host.formid,
  host,
  during: (work, row) => host.pending.during(work, row),
})

/** Makes stored scripts members of the host, as which they run. */
export function addScripts(host: Host, events: readonly EventScript[], settings: object): void {
  Object.assign(host, compileEvents(events, settings, runAs(host)))
}

/** All that a form's settings make happen later: scanned codes, watches and the other event scripts. */
export function addLaterScripts(host: Host, settings: FormSettings): void {
  const onScan = compileEvent(scanEvent, settings, runAs(host))
  if (onScan) enterScanner(host, (barcode) => host.pending.during(() => onScan(barcode)))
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
    const paths = field.split(',').flatMap((path) => path.trim() || [])
    host.scope.run(() => {
      for (const path of paths) {
        watch(
          () => valueAt(host, path),
          (value, before) => host.runWhenReady(() => host.pending.during(() => script(value, before))),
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
