/*
 * Builds a workbook of headings alone, in memory. The fields become columns with title, note,
 * colour and number format, noteOf writes the notes, and writeSheet hands the bytes over in pieces
 * that are joined at the end. Texts for the user pass through `word`, so the caller decides the
 * language.
 */
import { pixelsOfCharacter, writeSheet } from '../../common/sheet'
import type { DataModel } from '../company/model'
import { choicesOf } from '../company/value-words'
import { linkField, type ImportField } from './fields'

/** As text, codes keep their leading zeros, and years and months are no days. */
const asText = '@'
/**
 * Types that are missing here fall back to text. So does a field with a `datePattern`, whatever
 * its type.
 */
const formats: Partial<Record<ImportField['type'], string>> = {
  number: 'General',
  integer: 'General',
  date: 'yyyy/mm/dd',
  datetime: 'yyyy/mm/dd hh:mm:ss',
}

const [requiredColour, optionalColour] = ['55B54E', '409EFF']

/** An empty workbook to fill in: one column for each field, with a note on what it takes. */
export function writeTemplate(
  model: DataModel,
  fields: readonly ImportField[],
  word: (text: string) => string,
): Buffer {
  const link = { title: word(linkField.title), comment: word('序号相同的行是同一张单据') }
  const columns = [
    ...(model.bodies?.length ? [{ ...link, fill: optionalColour, format: asText }] : []),
    ...fields.map((field) => ({
      title: word(field.title),
      comment: noteOf(field, word),
      fill: field.required ? requiredColour : optionalColour,
      format: (!field.datePattern && formats[field.type]) || asText,
    })),
  ]
  const pieces: Uint8Array[] = []
  // Excel refuses these characters in a sheet name, and names over 31 characters. A title of 5
  // characters gets the least width, 14, one of 10 gets 24.
  const head = {
    name: word(model.title)
      .replace(/[\\/?*[\]:]/g, ' ')
      .slice(0, 31),
    titles: [columns.map(({ title }) => title)],
    merges: [],
    widths: columns.map(({ title }) => Math.max(14, title.length * 2.4) * pixelsOfCharacter),
    formats: columns.map(({ format }) => format),
    entry: columns,
  }
  writeSheet(head, (bytes) => pieces.push(bytes)).finish()
  return Buffer.concat(pieces)
}

function noteOf(field: ImportField, word: (text: string) => string): string {
  const names = choicesOf(field)?.map(({ name }) => word(name))
  // The replacement is a function because in a plain string a choice's name containing `$&` would
  // be read as a pattern.
  return [
    field.required && word('必填'),
    field.isAskedSometimes && word('有时必填'),
    names && word('可填：{0}').replace('{0}', () => names.join(word('、'))),
  ]
    .filter(Boolean)
    .join('\n')
}
