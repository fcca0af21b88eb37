import { beginEntry, momentsOf, type RecordEntry } from '../record/written'
import type { EnteredValue } from './check'

/** A text whose user has gone on before its choices had come. */
export interface LeftText<Choice> extends EnteredValue {
  /** It comes to others, and takes no value's place. */
  isAdded?: boolean
  /** The entry that it belongs to, where it was lost and is looked up again. */
  since?: RecordEntry | undefined
  /** Its end brings the choices. Another one means that something else is being searched by now. */
  answer(): Promise<unknown> | undefined
  /** What the text may stand for; nothing when the server hasn't said. */
  meant(): readonly (Choice | undefined)[] | undefined
  /** Whether any text may stand there. */
  isFree(): boolean
  /** `date`: the moment of what the field held before. */
  begun?(entry: RecordEntry, date: number | undefined): void
  take(choice: Choice | undefined, entry: RecordEntry): unknown
  refuse(entry: RecordEntry): unknown
  /** Only the user can tell which of several is meant. */
  letChoose?(): unknown
  lookUpLater?(entry: RecordEntry): unknown
}

/** Takes a text once its choices are there, if nothing newer has come into its field. Callers do it in `pending.during`. */
export async function takeLeft<Choice extends { value: unknown; disabled?: boolean }>(
  text: LeftText<Choice>,
): Promise<void> {
  const { target, field, finishedValue, isOpen, answer } = text
  const entry = text.since ?? beginEntry(target, { valueIn: finishedValue })
  const date = momentsOf(target).get(field)
  if (!text.since && !text.isAdded) entry.wrote([field])
  text.begun?.(entry, date)
  const mine = answer()
  await mine
  if (answer() !== mine || !isOpen() || !entry.mayWrite(field)) return
  const meant = text.meant()
  const [choice, ...others] = meant ?? []
  if (!meant) await text.lookUpLater?.(entry)
  else if (others.length) await text.letChoose?.()
  else if (choice ? choice.disabled : !text.isFree()) await text.refuse(entry)
  else await text.take(choice, entry)
}
