/*
 * Turns what the host knows of an imported file into notes for the user, each with a text, the
 * names it concerns and sometimes advice. `batchNotes` combines the import's remarks with the
 * host's column decisions and with the columns that `lostColumns` finds without a field. Its own
 * entries stay in the list even when they have no names.
 */
import type { ImportRemarks } from '@common/wire/import-remarks'
import type { FormHost } from '@/components/host'
import { amountText } from '@/lib/format/numbers'
import { getLang } from '@/lib/translation'
import { omittedNotes, type ImportNote } from '../zolvaimport/notes'

/** Columns of the file that belong to no field, until the user points them at one. */
function lostColumns({ modelfields, batchimportdata, tbconfig, tableschama }: FormHost) {
  // 'link_id' counts as known beside the model's fields, so it is never reported as lost.
  const known = new Set(['link_id', ...modelfields.map(({ field }) => field)])
  // With nothing known but 'link_id', every other editable column would look lost, so nothing is
  // reported.
  if (known.size < 2 || !batchimportdata.length) return []
  const read = Object.values(tableschama)
  return tbconfig.cols
    .filter(({ editable, field = '' }) => editable && !known.has(field))
    .map(({ field, label = '' }) => ({ label, mayBe: read.find((column) => column.field === field)?.mayBe }))
}

/**
 * A row 3 that gave 1.005 and kept 1.01 reads "3. title: 1.005 → 1.01"; differing numbers pass '≠'
 * instead, since neither replaced the other.
 */
const changes = (changed: ImportRemarks['rounded'] = [], sign = '→') =>
  changed.map(({ row, title, given, kept }) => `${row}. ${getLang(title)}: ${given} ${sign} ${kept}`)

const titles = (fields: readonly string[] = []) => fields.map((title) => getLang(title))

/** What the user reads of a file with many records before they are saved. */
export function batchNotes(host: FormHost): ImportNote[] {
  const { importremarks: remarks, decidedColumns, begunColumns, begunDates } = host
  // Each lost column ends up in one of two notes: with `mayBe` it is listed beside its candidate
  // fields, without it by its label alone.
  const lost = lostColumns(host)
  const advice = '可在列标题上指定字段'
  return [
    {
      text: '以下列的数字已换算',
      names: decidedColumns
        .filter(({ isMultiplied }) => isMultiplied)
        .map(({ title, name, factor }) => `${title} (${name} × ${amountText(factor)})`),
    },
    ...(remarks.omitted ? omittedNotes(remarks.omitted) : []),
    { text: '以下单据由文件中的多行组成', names: remarks.joined ?? [] },
    {
      text: '以下行除明细外内容相同，每行会成为一张单据',
      names: (remarks.alike ?? []).map(([first, last]) => `${first}–${last}`),
      advice: '属于同一张单据时，请在文件中增加“单据序号”列，并填写相同的序号',
    },
    {
      text: '以下列没有对应的字段，不会导入',
      names: lost.flatMap(({ label, mayBe }) => (mayBe ? [] : label)),
      advice,
    },
    {
      text: '无法确定以下列是两个字段中的哪一个，不会导入',
      names: lost.flatMap(({ label, mayBe }) => (mayBe ? `${label} (${titles(mayBe).join(' / ')})` : [])),
      advice,
    },
    { text: '只导入第一个工作表，没有读取以下工作表', names: remarks.sheets ?? [] },
    {
      text: '以下列的选项取决于单据的其他内容，导入时不会把名称换成编码，请填写编码',
      names: titles(remarks.unnamed),
    },
    { text: '以下数字已四舍五入', names: changes(remarks.rounded) },
    { text: '以下日期没有写全，已补全', names: changes(remarks.completed) },
    { text: '以下数字与表单计算的不同，会按文件保存', names: changes(remarks.differing, '≠') },
    { text: '以下列的空白单元格会填入新单据的默认值', names: titles(begunColumns) },
    { text: '文件中没有以下日期的列，所有单据都会填入', names: begunDates },
    { text: '以下内容由表单计算，导入时不会计算，需要时请在文件中填写', names: titles(remarks.left) },
    { text: '以下内容在表单中有时必填，导入时不检查，请核对空白的单元格', names: titles(remarks.unasked) },
  ]
}
