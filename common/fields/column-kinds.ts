import type { ControlDescriptor, GridColumn } from '../design'
import { partKind } from './part-kinds'
import type { ValueKindName } from './value-kinds'

/**
 * What one kind of column is to everybody who lists, searches, prints or exports it. How its cells are drawn stands in
 * `drawnKinds` of `zolvatable/view/cells.ts`.
 */
export interface ColumnKind {
  /** What designers choose it by. */
  name: string
  /** What users call it who add a column of their own. Without it, they can't. */
  ownName?: string
  /**
   * "data": the values of its field, which people enter, search, filter, sort, group and sum here. "text": something to
   * read, which another column may hold as data. "parts": buttons and other elements. "row": what belongs to any row.
   */
  holds: 'data' | 'text' | 'parts' | 'row'
  /** The fields that its cells are drawn from. */
  fields(column: GridColumn): string[]
  /** The one of them that people know by its title. */
  namedField?(column: GridColumn): string | undefined
  /** What its values always are. Without it, each column says so itself. */
  shows?: ValueKindName
  /** Its formula gives the value, and not a field. */
  isComputed?: true
  /** Its texts can be clicked. */
  isLink?: true
  /** Its boxes tick rows. */
  isTicked?: true
  /** Its signs show what lies below a row. */
  isExpander?: true
}

const ownField = ({ field }: GridColumn): string[] => (field ? [field] : [])

const partsOf = ({ options }: GridColumn): readonly ControlDescriptor[] =>
  Array.isArray(options?.custom) ? (options.custom as ControlDescriptor[]) : []

export const columnKinds = {
  selection: { name: '选择列', holds: 'row', fields: () => [], isTicked: true },
  index: { name: '行序号', ownName: '行序号', holds: 'row', fields: () => [] },
  expand: { name: '折叠图标', holds: 'row', fields: () => [], isExpander: true },
  link: { name: '超链接', holds: 'text', fields: ownField, namedField: ({ field }) => field, isLink: true },
  '': {
    name: '绑定列',
    ownName: '普通列',
    holds: 'data',
    fields: ownField,
    namedField: ({ field }) => field,
  },
  custom: {
    name: '自定义列',
    holds: 'parts',
    fields: (column) =>
      partsOf(column).flatMap(({ field, statusfield, linktemplate }) => [
        ...[field, statusfield].flatMap((name) => (name ? [String(name)] : [])),
        ...Array.from(String(linktemplate ?? '').matchAll(/\{([^{}]+)\}/g), ([, name = '']) => name),
      ]),
    namedField: (column) =>
      partsOf(column).find(({ field, type }) => field && partKind(type)?.isValue)?.field,
  },
  formula: { name: '公式列', ownName: '公式列', holds: 'text', fields: () => [], isComputed: true },
} satisfies Record<string, ColumnKind>

export type ColumnKindName = keyof typeof columnKinds

/** Designs of others may have kinds that nobody knows here: these show the value of their field. */
const unknownKind: ColumnKind = { name: '', holds: 'text', fields: ownField }

export const isColumnKind = (name: string): name is ColumnKindName => Object.hasOwn(columnKinds, name)

export function columnKind({ coltype }: { coltype?: string | undefined }): ColumnKind {
  const name = coltype ?? ''
  return isColumnKind(name) ? columnKinds[name] : unknownKind
}

export const holdsData = (column: GridColumn | { coltype?: string | undefined }): boolean =>
  columnKind(column).holds === 'data'

/** The field whose values a column holds as data. */
export const dataField = (column: GridColumn): string | undefined =>
  holdsData(column) && column.field ? column.field : undefined

/** Whether a column shows something of the row itself that can be read: data, a link or the result of a formula. */
export const isReadable = (column: GridColumn): boolean => ['data', 'text'].includes(columnKind(column).holds)

/** The fields that the cells of a column are drawn from. */
export const drawnFields = (column: GridColumn): string[] => columnKind(column).fields(column)

/** The field that a column shows, or the first of them, by which people know it. */
export const namedField = (column: GridColumn): string | undefined => columnKind(column).namedField?.(column)

/** Whether a column says how its values are written. Parts, and links without settings, write them as the field's own column. */
export const writesItself = (column: GridColumn): boolean =>
  holdsData(column) || (isReadable(column) && !!column.viewtype)
