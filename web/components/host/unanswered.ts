import { isBlank } from '@common/blank'
import { textOf } from '@/lib/format/text'
import { alertBox, confirm } from '@/lib/messages'
import { keyFieldOf } from './bodies'
import type { FormHost, Row } from './host'
import type { OpenRecord, Unanswered } from './record/open-record'
import type { SavedBody } from './record/request'

type Saved = Pick<OpenRecord, 'unanswered' | 'editkey'>

/** Whether this edit has sent such a save. What its draft knew of earlier ones is still in the draft. */
export const hasUnansweredSave = ({ unanswered, editkey }: Saved): boolean => editkey in unanswered.edits

/** For a draft. It names at least one edit, so that a second window doesn't make another record of it. */
export function unansweredInDraft({ unanswered, editkey }: Saved): Unanswered {
  const isNamed = Object.keys(unanswered.edits).length > 0
  return isNamed ? unanswered : { ...unanswered, edits: { [editkey]: 0 } }
}

export interface SentSave {
  attempt: number
  /** As JSON text. */
  head: string
  bodies: readonly SavedBody[]
}

/** What is unanswered together with one more save. */
export function withSave(
  host: FormHost,
  { unanswered, editkey }: Saved,
  { attempt, head, bodies }: SentSave,
): Unanswered {
  const { edits, fields, lines } = unanswered
  const held = Object.entries(JSON.parse(head) as Row).flatMap(([field, value]) =>
    isBlank(value) ? [] : [field],
  )
  const keysOf = ({ name, rows, deleted }: SavedBody) => {
    const keyField = keyFieldOf(host.bodyitems[name]?.items ?? {})
    const keys = [...rows.map(({ sent }) => sent), ...deleted].map((row: Row) => textOf(row[keyField]))
    return [...new Set([...(lines[name] ?? []), ...keys.filter(Boolean)])]
  }
  return {
    edits: { ...edits, [editkey]: attempt },
    fields: [...new Set([...fields, ...held])],
    lines: Object.fromEntries(bodies.map((body) => [body.name, keysOf(body)])),
  }
}

/** Asks before a record goes that isn't stored, or may be. */
export const confirmLoss = (host: Saved, question: string, act: string): Promise<boolean> =>
  confirm(
    hasUnansweredSave(host)
      ? '上次保存没有收到答复，数据可能已经保存。离开后请先核对，不要重复填写。确认离开吗？'
      : question,
    hasUnansweredSave(host) ? '离开' : act,
  )

const noteKey = ({ formid }: FormHost) => `unanswered_${formid}`

/** The page goes: whoever opens the form again in this tab reads that the record may be stored. */
export function noteLeft(host: FormHost): void {
  if (host.vostate !== 'browse' && (host.saving || hasUnansweredSave(host)))
    sessionStorage.setItem(noteKey(host), '1')
}

export const forgetLeft = (host: FormHost): void => sessionStorage.removeItem(noteKey(host))

export function tellLeft(host: FormHost): void {
  if (!sessionStorage.getItem(noteKey(host))) return
  forgetLeft(host)
  const text = '离开页面前的保存没有收到答复，数据可能已经保存，请先核对，不要重复填写'
  void alertBox(text)
}
