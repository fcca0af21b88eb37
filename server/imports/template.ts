import type { DataModel } from '../company/model'
import { choicesOf } from './choices'
import { linkField, type ImportField } from './fields'

const formats: Partial<Record<ImportField['type'], string>> = {
  number: 'General',
  integer: 'General',
  date: 'yyyy/mm/dd',
  datetime: 'yyyy/mm/dd hh:mm:ss',
}

/** An empty workbook to fill in: one column for each field, with a note on what it takes. */
export async function writeTemplate(
  model: DataModel,
  fields: readonly ImportField[],
  word: (text: string) => string,
): Promise<Buffer> {
  const { default: excel } = await import('exceljs')
  const workbook = new excel.Workbook()
  const sheet = workbook.addWorksheet(
    word(model.title)
      .replace(/[\\/?*[\]:]/g, ' ')
      .slice(0, 31),
    {
      views: [{ state: 'frozen', ySplit: 1 }],
    },
  )
  const columns = [
    ...(model.bodies?.length
      ? [{ title: word(linkField.title), note: word('序号相同的行是同一张单据'), format: '@' }]
      : []),
    ...fields.map((field) => ({
      title: word(field.title),
      note: noteOf(field, word),
      required: field.required,
      // As text, codes keep their leading zeros.
      format: formats[field.type] ?? '@',
    })),
  ]
  columns.forEach(({ title, note, format, ...more }, place) => {
    const column = sheet.getColumn(place + 1)
    column.width = Math.max(14, title.length * 2.4)
    column.numFmt = format
    const cell = sheet.getCell(1, place + 1)
    cell.value = title
    cell.font = { bold: true, color: { argb: 'FFFFFFFF' } }
    cell.alignment = { horizontal: 'center', vertical: 'middle' }
    const argb = 'required' in more && more.required ? 'FF55B54E' : 'FF409EFF'
    cell.fill = { type: 'pattern', pattern: 'solid', fgColor: { argb } }
    if (note) cell.note = note
  })
  return Buffer.from(await workbook.xlsx.writeBuffer())
}

function noteOf(field: ImportField, word: (text: string) => string): string {
  const names = choicesOf(field)?.map(({ name }) => word(name))
  return [field.required && word('必填'), names && word('可填：') + names.join(word('、'))]
    .filter(Boolean)
    .join('\n')
}
