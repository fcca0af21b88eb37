import { flagChoices } from '../company/model'
import type { Db } from '../core/database'
import { eachInPieces } from '../core/pace'
import { translationsOf } from '../core/translations'
import type { SentRow } from '../records/store'
import { linkField, type ImportField } from './fields'

/** What import files call fields and choices: they may come from people who read other languages. */
export interface Words {
  translate(text: string, lang: string): string
  /** Whether this heading means the field. */
  isTitle(field: Pick<ImportField, 'title'>, heading: string): boolean
  /** Puts the codes of choices in place of their translated names. */
  readChoices(rows: readonly SentRow[]): Promise<void>
}

export const choicesOf = ({ type, choices }: ImportField) => (type === 'flag' ? flagChoices : choices)

/** What else a template says. */
const notes = ['必填', '可填：', '、', '序号相同的行是同一张单据', '导入模板']

export function wordsOf(db: Db, fields: readonly ImportField[], more: readonly string[] = []): Words {
  const texts = [linkField, ...fields].flatMap(({ title }) => [title, ...title.split('.')])
  const names = fields.flatMap((field) => choicesOf(field)?.map(({ name }) => name) ?? [])
  const known = translationsOf(db, [...notes, ...more, ...texts, ...names])
  const languages = [...new Set([...known.values()].flatMap((translated) => [...translated.keys()]))]

  // The name of the body may stand before that of the field.
  const translate = (text: string, lang: string): string =>
    known.get(text)?.get(lang) ??
    (text.includes('.') ? text.split('.').map((part) => translate(part, lang)) : [text]).join('.')

  /** By translated name: the code, or nothing where the name is that of several choices. */
  function translatedChoices(field: ImportField): Map<string, string | undefined> {
    const codes = new Map<string, string | undefined>()
    for (const { code, name } of choicesOf(field) ?? []) {
      for (const translated of new Set(languages.map((lang) => translate(name, lang)))) {
        codes.set(translated, codes.has(translated) ? undefined : code)
      }
    }
    return codes
  }

  return {
    translate,
    isTitle: ({ title }, heading) =>
      title === heading || languages.some((lang) => translate(title, lang) === heading),
    async readChoices(rows) {
      const chosen = fields
        .map((field) => ({ name: field.name, codes: translatedChoices(field) }))
        .filter(({ codes }) => codes.size)
      await eachInPieces(rows, (row) => {
        for (const { name, codes } of chosen) {
          const names = String(row[name] ?? '').split(',')
          if (names.some((one) => codes.get(one.trim())))
            row[name] = names.map((one) => codes.get(one.trim()) ?? one).join(',')
        }
      })
    },
  }
}
