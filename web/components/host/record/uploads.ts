import { onScopeDispose, toRaw } from 'vue'
import { isBlank } from '@common/blank'
import type { ControlDescriptor } from '@common/design'
import { isClosedToApprover } from '../approval/step-rules'
import type { Host, Row } from '../host'
import { hiddenInLines, inputsOnPage } from '../on-page'
import type { UploadControl } from '../registries'
import type { SavedBody } from './request'

/** What has been done to the files of one record. The next record on the page begins with its own. */
export interface FileEdits {
  /** The ids of those that the user has removed from their classes, which the next save takes away. */
  removed: string[]
  /** Those on their way to the server, and those that did not get there. */
  sending: SentFile[]
}

/** A file and the control that sends it, which may leave the page meanwhile. */
export interface SentFile {
  file: { name: string }
  /** What went wrong. */
  fault: string
  config: ControlDescriptor
  /** The line that the control stands in. */
  row?: Row
}

export const noFileEdits = (removed: string[] = []): FileEdits => ({ removed, sending: [] })

/** Something about an upload control that is asked at each save until the control ends. */
function ledger<Entry extends object>() {
  const known = new WeakMap<object, Set<Entry>>()
  return {
    of: (host: object): Entry[] => [...(known.get(toRaw(host)) ?? [])],
    enter(host: object, entry: Entry): () => void {
      const entries = known.get(toRaw(host)) ?? new Set()
      known.set(toRaw(host), entries.add(entry))
      return () => entries.delete(entry)
    },
  }
}

const controls = ledger<UploadControl>()

/** The upload controls on the page that hold files of the record, whatever names they share. */
export const uploadsOf = controls.of
/** Gives what ends the entry. */
export const enterUpload = controls.enter

/** The file of a line, as its item knows it. */
interface LineFile {
  row: Row | undefined
  /** The field that holds its key. */
  field: string
  title: string
  /** It is required, and on the page: nobody can fill what is not there. */
  isAsked: boolean
}

const lineFiles = ledger<LineFile>()

/** Called while the item is set up, before the code of its control has come. */
export const followLineFile = (host: Host, file: LineFile): void =>
  onScopeDispose(lineFiles.enter(host, file))

/** Whether a field has no file. It may name one that is gone. */
export function lacksFile(host: Host, field: string, row?: Row): boolean {
  const key = (row ?? host.data)[field]
  const fieldOf = ({ classCode, config }: UploadControl) =>
    classCode === undefined ? config.field : 'vofileid'
  const isGone = (control: UploadControl) =>
    fieldOf(control) === field && toRaw(control.row) === toRaw(row) && control.lacks?.(key)
  return isBlank(key) || uploadsOf(host).some(isGone)
}

/** Required ones that a save would leave out, each with the place of its line. */
export function missingLineFiles(
  host: Host,
  bodies: readonly SavedBody[],
): { title: string; place: number }[] {
  const files = lineFiles.of(host).filter(({ isAsked }) => isAsked)
  return bodies.flatMap(({ name, rows }) =>
    rows.flatMap(({ row, place }) =>
      files
        .filter((file) => toRaw(file.row) === toRaw(row) && lacksFile(host, file.field, row))
        .filter(({ field }) => !isClosedToApprover(host, field, name))
        .map(({ title }) => ({ title, place })),
    ),
  )
}

/** Files that did not reach the server. What is hidden, or stood in a line that is gone, holds up nothing. */
export function unsentFiles(host: Host, bodies: readonly SavedBody[]): SentFile[] {
  const failed = host.fileedits?.sending.filter(({ fault }) => fault) ?? []
  if (!failed.length) return []
  const lines = new Set(bodies.flatMap(({ all }) => all.map(toRaw)))
  const isHidden = hiddenInLines(host)
  return failed.filter(({ config, row }) =>
    row ? lines.has(toRaw(row)) && !isHidden(row, config) : inputsOnPage(host, [config]).length > 0,
  )
}
