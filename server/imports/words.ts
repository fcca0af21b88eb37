import type { FieldChoice } from '../../common/wire/form'
import { choicesOf } from '../company/value-words'
import type { Db } from '../core/database'
import { eachInPieces } from '../core/pace'
import { translationsOf } from '../core/translations'
import { chosenIn, codeFinder, offeredIn } from './choices'
import { linkField, type ImportField } from './fields'
import type { SheetRow } from './limits'

export type TitlesOf = (field: Pick<ImportField, 'title' | 'elsewhere'>) => readonly string[]

/** What import files call fields and choices: they may come from people who read other languages. */
export interface ImportWords {
  translate(text: string, lang: string): string
  /** What a field is called in each language. */
  titlesOf: TitlesOf
  /** The same in the words of the form alone, of the model, and of each other form. */
  writers: readonly TitlesOf[]
  /**
   * Puts the codes of choices in place of their names. From here on they are codes, except in a column whose field has been
   * chosen by hand since.
   */
  readChoices(rows: readonly SheetRow[], mayBeCodes?: boolean): Promise<void>
}

/** What else a template says. */
const notes = ['必填', '有时必填', '可填：{0}', '、', '序号相同的行是同一张单据', '导入模板']

const calledBy = ({ title, elsewhere = [] }: Parameters<TitlesOf>[0]) => [title, ...elsewhere]

export function wordsOf(db: Db, fields: readonly ImportField[], more: readonly string[] = []): ImportWords {
  const texts = [linkField, ...fields].flatMap((field) =>
    calledBy(field).flatMap((title) => [title, ...title.split('.')]),
  )
  const names = fields.flatMap((field) =>
    [...(choicesOf(field) ?? field.offered ?? []), ...(field.formerChoices ?? [])].map(({ name }) => name),
  )
  const known = translationsOf(db, [...notes, ...more, ...texts, ...names])
  const languages = [...new Set([...known.values()].flatMap((translated) => [...translated.keys()]))]

  // The name of the body may stand before that of the field.
  const translate = (text: string, lang: string): string =>
    known.get(text)?.get(lang) ??
    (text.includes('.') ? text.split('.').map((part) => translate(part, lang)) : [text]).join('.')

  const inAll = (text: string) => [text, ...languages.map((lang) => translate(text, lang))]
  const titles = new Map([linkField, ...fields].map(({ title }) => [title, inAll(title)]))
  // What one is called now, another one is called no more.
  const formerTitles = (title = '') => (!title || titles.has(title) ? [] : inAll(title))

  return {
    translate,
    titlesOf: ({ title, elsewhere }) => [...(titles.get(title) ?? [title]), ...formerTitles(elsewhere?.[0])],
    writers: (fields[0] ? calledBy(fields[0]) : []).map(
      (_title, writer) => (field) => inAll(calledBy(field)[writer] ?? field.title),
    ),
    async readChoices(rows, mayBeCodes = false) {
      const chosen = fields.flatMap((field) => {
        const choices = choicesOf(field) ?? field.offered
        const others = field.formerChoices ?? []
        const namesOf = (choice: FieldChoice) =>
          [choice, ...others.filter(({ code }) => code === choice.code)].flatMap(({ name }) => inAll(name))
        return choices ? { field, codeOf: codeFinder(choices, { namesOf, isNameFirst: !mayBeCodes }) } : []
      })
      await eachInPieces(rows, (row) => {
        for (const { field, codeOf } of chosen) {
          const text = String(row[field.name] ?? '')
          if (!text.trim()) continue
          row[field.name] = field.offered
            ? (offeredIn(field.offered, text, codeOf) ?? row[field.name])
            : chosenIn(field, text, codeOf)
                .map((part) => codeOf(part) ?? part)
                .join(',')
        }
      })
    },
  }
}
