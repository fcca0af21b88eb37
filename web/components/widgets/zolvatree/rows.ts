import { foldSearch } from '@common/search-words'
import type { Row } from '@/components/host'
import type { RowFields } from './fields'

export function hasText(row: Row, labelname: string, text: string): boolean {
  const label = row[labelname] ?? null
  return label !== null && foldSearch(String(label)).includes(foldSearch(text))
}

/** The values of the rows with this text: those of one level first, then what lies below each of them. */
export function valuesWithText(rows: readonly Row[], fields: RowFields, text: string): unknown[] {
  const { valuename, labelname, childrenname } = fields
  const below = rows.flatMap((row) => {
    const children = row[childrenname]
    return Array.isArray(children) ? valuesWithText(children as Row[], fields, text) : []
  })
  const here = rows.filter((row) => hasText(row, labelname, text)).map((row) => row[valuename])
  return [...new Set([...here, ...below])]
}

/** Whether the server says that nothing lies below a row. */
export function isLeaf(flag: unknown): boolean {
  return flag === true || flag === 'true' || (flag !== '' && flag !== null && Number(flag) === 1)
}
