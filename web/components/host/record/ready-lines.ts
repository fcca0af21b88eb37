import { reactive, toRaw, watch } from 'vue'
import { isBlank } from '@common/blank'
import { isLine } from '@/lib/lines'
import { gridOf, keepsRows, rowsOf } from '../bodies'
import type { BodyRow, FormHost, Host } from '../host'
import { bodyReferences } from '../refer/reference-list'
import { beginningRow, countUnchanged, enteredFields, inTheMaking, isEntered, startWith } from './changes'
import { rowDefaults } from './defaults'
import { memoryOf, recogniseCopies } from './row-memory'
import { runNow } from '../run'
import { beginEntry, hasEntry, noteDefaults } from './written'

/** What the entries bring by which a script has begun a line is news to the scripts that sum up, once. */
export function isNews(row: BodyRow): boolean {
  const memory = memoryOf(row)
  const { isNews = false } = memory
  memory.isNews = false
  return isNews
}

/** Ends when nothing is being pasted or imported any more. */
export const untilWritten = (host: Host): Promise<void> =>
  new Promise<void>((resolve) => {
    if (!host.massWrites) resolve()
    else
      host.scope.run(() =>
        watch(
          () => !host.massWrites,
          () => resolve(),
          { once: true },
        ),
      )
  })

/**
 * Rows that stand ready for typing hold no defaults. With their first entry they become lines, as if they had begun with
 * them, whoever makes it: scripts write into the record without telling anybody. The answer looks for new rows at once.
 */
export function followReadyLines(host: FormHost): () => void {
  const followed = new Map<BodyRow, () => void>()
  /** Lines whose default codes have to bring their other fields, by grid and defaults. */
  const incomplete = new Map<string, BodyRow[]>()

  function look(): void {
    // What is pasted or imported is written into its new rows at once.
    if (host.massWrites) return
    const present = new Set<BodyRow>()
    const fresh: [body: string, row: BodyRow, isCopy: boolean][] = []
    for (const body of host.voucherinfo.bodys) {
      for (const row of toRaw(rowsOf(host.data, body)).map(toRaw)) {
        present.add(row)
        if (!isLine(row) && !followed.has(row) && !inTheMaking.has(row))
          fresh.push([body, row, !memoryOf(row).start])
      }
    }
    const record = toRaw(host.record)
    recogniseCopies(present, record.lines)
    record.lines = present
    for (const [body, row, isCopy] of fresh) {
      memoryOf(row).start ??= {}
      follow(body, row, isCopy)
    }
    for (const [row, stop] of followed) if (!present.has(row) && followed.delete(row)) stop()
  }

  function follow(body: string, raw: BodyRow, isCopy: boolean): void {
    const row = reactive(raw)
    const isReady = () => !isLine(row) && !isEntered(itemsOf(body), row)
    const turn = (ready: boolean, before?: boolean) => {
      if (ready) layDefaultsAside(body, row)
      // What a script has made of a new row has its defaults still.
      else if (before === undefined && !isCopy) row.sys_zolvaflag = '1'
      else if (!inTheMaking.has(raw)) begin(body, row)
    }
    host.scope.run(() => followed.set(raw, watch(isReady, turn, { flush: 'sync', immediate: true })))
  }

  const itemsOf = (body: string) => host.bodyitems[body]?.items ?? {}
  const defaultsIn = (body: string) =>
    Object.entries(rowDefaults(host, itemsOf(body))).filter(([, value]) => !isBlank(value))

  function layDefaultsAside(body: string, row: BodyRow): void {
    const grid = gridOf(host, body)
    if (grid && keepsRows(host, grid)) return
    const held = defaultsIn(body).flatMap(([field, value]) => (row[field] === value ? field : []))
    const brought = bodyReferences(itemsOf(body), grid?.cols ?? [], held).flatMap(({ pairs }) => pairs)
    const fields = [...held, ...brought.map(({ target }) => target)]
    for (const field of fields) row[field] = undefined
    countUnchanged([row])
  }

  function begin(body: string, row: BodyRow): void {
    row.sys_zolvaflag = '1'
    const before = { ...row }
    // Scripts enter something without saying so. One that follows a line would hear of its own again and again.
    const unsaid = enteredFields(row).filter((field) => !hasEntry(row, field))
    beginEntry(row).wrote(unsaid)
    if (unsaid.length && !runNow()?.row) memoryOf(row).isNews = true
    const missing = defaultsIn(body).filter(([field]) => isBlank(row[field]))
    const fields = missing.map(([field]) => field)
    Object.assign(row, Object.fromEntries(missing))
    startWith(row, fields)
    noteDefaults(row, fields)
    const grid = gridOf(host, body)
    if (!grid || !fields.length) return
    host.tbrefs[grid.name]?.referWritten(beginningRow(row), before, fields)
    const references = bodyReferences(itemsOf(body), grid.cols, fields)
    if (references.some(({ column }) => column)) completeLater(grid.name, row, fields)
  }

  /** Lines that begin together ask together. */
  function completeLater(gridName: string, row: BodyRow, fields: readonly string[]): void {
    const name = [gridName, ...fields].join()
    const known = incomplete.get(name)
    if (known) return void known.push(row)
    const lines = [row]
    incomplete.set(name, lines)
    void host.pending.during(async () => {
      await untilWritten(host)
      incomplete.delete(name)
      const unheard = new Map(lines.map((line) => [line, []]))
      await host.setReferFieldValues(false, [...fields], gridName, lines, unheard)
    })
  }

  host.scope.run(() =>
    watch(() => {
      // Watches the lists without making every row reactive.
      for (const body of host.voucherinfo.bodys) rowsOf(host.data, body).some(() => true)
      return [host.massWrites, inTheMaking.size]
    }, look),
  )
  return look
}
