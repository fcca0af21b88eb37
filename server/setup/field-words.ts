/** Titles and choices of fields follow the company's files in each design, word for word, until a designer changes them. */
import { isDeepStrictEqual } from 'node:util'
import { companyFiles } from '../../common/wire/stamp'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { designOf, formsOf, rereadForm, type Form } from '../rights/stored-forms'
import { fieldPlaces, fieldsIn, type FieldWords } from './field-places'

/** What a start notes of a field. */
interface NotedWords extends FieldWords {
  /** Choices that it had once. */
  gone: FieldChoice[]
}

const notedAs = 'words of fields'

function notedWords(db: Db): Map<string, NotedWords> {
  const noted = db.value('select content from taken_files where path = ?', notedAs)
  return new Map(JSON.parse(noted ?? '[]') as [string, NotedWords][])
}

const find = (choices: readonly FieldChoice[], { code }: FieldChoice) =>
  choices.find((choice) => choice.code === code)

/** The choices that fields had once and have no more, by the names of `fieldsIn`. */
export function goneChoices(db: Db): Map<string, FieldChoice[]> {
  const fields = fieldsIn(companyOf(db))
  return new Map(
    [...notedWords(db)].map(([field, { gone, choices }]) => [
      field,
      [...gone, ...choices].filter((choice) => !find(fields.get(field)?.choices ?? [], choice)),
    ]),
  )
}

/** Brings the designs in step with what has changed since the last start. */
export function renewWords(db: Db, now: Date): void {
  const former = notedWords(db)
  // A field that is out for a start, or has no choices then, goes on from what it was.
  const current = new Map(former)
  for (const [field, { title, choices: own }] of fieldsIn(companyOf(db))) {
    const before = former.get(field) ?? { choices: [], gone: [] }
    const choices = own.length ? own : before.choices
    const gone = [...before.gone, ...before.choices].filter((choice) => !find(choices, choice))
    current.set(field, { title, choices, gone })
  }
  const changes: Changes = new Map()
  for (const [field, after] of current) {
    const before = former.get(field)
    if (before && !isDeepStrictEqual(before, after)) changes.set(field, { before, after })
  }
  if (changes.size) for (const form of formsOf(db).values()) renewForm(db, form, changes, now)
  const content = JSON.stringify([...current])
  db.run('insert or replace into taken_files (path, content) values (?, ?)', notedAs, content)
}

type Changes = Map<string, Record<'before' | 'after', FieldWords>>

function renewForm(db: Db, form: Form, changes: Changes, now: Date): void {
  const design = designOf(db, form.id)
  for (const { field, title, rename, choiceLists } of fieldPlaces(companyOf(db), form, design?.list)) {
    const change = changes.get(field)
    if (!change) continue
    const { before, after } = change
    if (title === before.title) rename(after.title)
    for (const { choices, replace } of choiceLists)
      replace(renewedChoices(choices, before.choices, after.choices))
  }
  storeRenewed(db, form, design, now)
}

/** Stores a design that a start has changed; as it is where nothing did. */
export function storeRenewed(db: Db, form: Form, design: ReturnType<typeof designOf>, now: Date): void {
  const renewed = JSON.stringify(design)
  if (renewed === JSON.stringify(designOf(db, form.id))) return
  db.run(
    "update forms set design = ?, stamp = stamp + 1, saved = ?, saver = iif(saver = '', '', ?) where id = ?",
    renewed,
    timeOf(now),
    companyFiles,
    form.id,
  )
  rereadForm(db, form.id)
}

/** Choices that read as before follow. New ones come where no former one was left out, or none is left. */
function renewedChoices(own: FieldChoice[], before: FieldChoice[], after: FieldChoice[]): FieldChoice[] {
  const isWhole = before.length > 0 && before.every((choice) => find(own, choice))
  const added = isWhole ? after.filter((choice) => !find(before, choice) && !find(own, choice)) : []
  const followed = own.flatMap((choice) =>
    find(before, choice)?.name === choice.name ? (find(after, choice) ?? []) : choice,
  )
  const choices = [...followed, ...added]
  if (!choices.length) return after
  const isInOrder = own.map(({ code }) => code).join('\n') === before.map(({ code }) => code).join('\n')
  // What a designer has reworded stays when the model has it no more: behind the others.
  const places = new Map(after.map(({ code }, place) => [code, place]))
  const place = ({ code }: FieldChoice) => places.get(code) ?? after.length
  return isInOrder ? choices.sort((a, b) => place(a) - place(b)) : choices
}
