import { onScopeDispose, toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isClosedToApprover } from '../approval/step-rules'
import type { Host, Row } from '../host'
import type { SavedBody } from './request'

/** The file of a line, as its item knows it. */
interface LineFile {
  row: Row | undefined
  /** The field that holds its key. */
  field: string
  title: string
  /** It is required, and on the page: nobody can fill what is not there. */
  isAsked: boolean
}

const known = new WeakMap<object, Set<LineFile>>()

/** Called while the item is set up, which is asked at each save until it ends. */
export function followLineFile(host: Host, file: LineFile): void {
  const files = known.get(toRaw(host)) ?? new Set()
  known.set(toRaw(host), files.add(file))
  onScopeDispose(() => files.delete(file))
}

/** Those that a save would leave out, each with the place of its line. */
export function missingLineFiles(
  host: Host,
  bodies: readonly SavedBody[],
): { title: string; place: number }[] {
  const files = [...(known.get(toRaw(host)) ?? [])].filter(({ isAsked }) => isAsked)
  return bodies.flatMap(({ name, rows }) =>
    rows.flatMap(({ row, place }) =>
      files
        .filter((file) => toRaw(file.row) === toRaw(row) && isBlank(row[file.field]))
        .filter(({ field }) => !isClosedToApprover(host, field, name))
        .map(({ title }) => ({ title, place })),
    ),
  )
}
