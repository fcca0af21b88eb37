import { isBlank } from '@common/blank'
import type { GridColumn, TableDescriptor } from '@common/design'
import type { EditType } from '@common/fields/input-kinds'
import { sourceTypes } from '@common/fields/source-types'
import { writtenDates } from '@common/written'
import { getLang } from '@/lib/translation'
import type { Row } from '../host'

/** One column of an import file, as the server understood it. */
export interface FileColumn extends Row {
  /** The record's field that it fills. */
  field: string
  title: string
  /** The titles of the fields for which it may stand, where nobody can tell which of them is meant. */
  mayBe?: string[]
  /** "数字", "日期", "时间", "枚举", "参照"; anything else is text. */
  type?: string
  /** "0": must be filled. */
  bnull?: unknown
  /** Decimals of a number: all that it has without it. */
  digital?: unknown
  /** The limits of a number, and the most letters of a text. */
  min?: unknown
  max?: unknown
  length?: unknown
  /** The editor that forms have for a text. */
  edittype?: EditType
  /** How forms write its dates, where they ask for months or years. */
  pattern?: string
  /** What can be chosen, or what codes in a text are called. */
  enumlist?: { name: string; code: string }[]
  /** Several of them. */
  multiple?: boolean
  /** Others may be written there, too. */
  mayAdd?: boolean
  reftype?: string
  /** What the columns filled by one reference have in common. */
  refflag?: string
  referfield?: string
  /** "是" for the column with the reference's key. */
  linkkey?: string
  /** What the file says here counts, whatever the reference has. */
  mayDiffer?: boolean
  /** Another reference fills it too, as a customer does with its salesperson. */
  isLent?: boolean
  /** "否": values that the reference list does not hold are fine. */
  brefcheck?: string
}

export interface ReferInfo {
  referfield: string
  retfield: string
  keyfield: string
}

type ReferInfoOf = (refflag: string) => ReferInfo

/** The columns that one reference fills. */
export function referInfo(columns: readonly FileColumn[], refflag: string): ReferInfo {
  const group = columns.filter((column) => column.refflag === refflag)
  return {
    referfield: group.map(({ referfield }) => referfield).join(','),
    retfield: group.map(({ field }) => field).join(','),
    keyfield: group.filter(({ linkkey }) => linkkey === '是').at(-1)?.field ?? '',
  }
}

/** The table in which imported rows are corrected. */
export function importTable(
  columns: readonly FileColumn[],
  { pagesize, referInfoOf }: { pagesize: number; referInfoOf: ReferInfoOf },
): TableDescriptor {
  return {
    type: 'table',
    key: 'tb_batchimport',
    name: 'table_batchimport',
    datasource: 'table_batchimport',
    title: '批量导入',
    export: true,
    height: '100%',
    border: 1,
    size: 'small',
    sorttype: 'inner',
    pagetype: 'inner',
    pagesize,
    cols: [
      { key: 'index', coltype: 'index', label: '序号', width: 60, align: 'center', visible: true },
      {
        key: 'cerror_msg',
        field: 'cerror_msg',
        // Phones show labels as they are.
        label: getLang('错误消息'),
        coltype: '',
        width: 200,
        fixed: 'right',
        sortable: true,
        visible: true,
        allownull: true,
      },
      ...columns.map((column) => ({
        key: column.field,
        width: 160,
        ...columnSettings(column, referInfoOf),
      })),
    ],
  }
}

/** How numbers, dates and times are corrected there. */
export const typedColumns: Partial<Record<string, Partial<GridColumn>>> = {
  [sourceTypes.number]: { edittype: 'number' },
  [sourceTypes.date]: { edittype: 'date', viewtype: 'date', viewformatter: 'YYYY-MM-DD' },
  [sourceTypes.datetime]: { edittype: 'datetime', viewtype: 'time', viewformatter: 'YYYY-MM-DD HH:mm:ss' },
}

/** What the field of a column says of it. */
export function columnSettings(column: FileColumn, referInfoOf: ReferInfoOf): Partial<GridColumn> {
  return {
    field: column.field,
    label: column.title,
    coltype: '',
    align: 'center',
    visible: true,
    editable: true,
    allownull: String(column.bnull) !== '0',
    textlength: column.length ?? 20,
    ...editorOf(column, referInfoOf),
  }
}

function editorOf(column: FileColumn, referInfoOf: ReferInfoOf): Partial<GridColumn> {
  const { type = '' } = column
  switch (type) {
    case sourceTypes.number: {
      const { digital, min, max } = column
      if (isBlank(digital)) return { edittype: 'number', options: { options: { min, max } } }
      const precision = Number(digital) || 0
      const viewformatter = '#,###' + (precision > 0 ? `.${'0'.repeat(precision)}` : '')
      const options = { options: { precision, min, max } }
      return { ...typedColumns[type], viewtype: 'number', viewformatter, options }
    }
    case '枚举': {
      const options = (column.enumlist ?? []).map(({ name, code }) => ({ label: name, value: code }))
      const { multiple, mayAdd: bcreate } = column
      return {
        edittype: 'select',
        options: { options: { bremote: 0, options, ...(multiple && { multiple }), bcreate } },
      }
    }
    case '参照': {
      const { reftype = '', refflag = '', referfield, brefcheck } = column
      const settings = {
        ...referInfoOf(refflag),
        // Typed values are looked up in the reference's own column.
        keyfield: referfield,
        refertype: reftype,
        referformid: `form_refer_${reftype}`,
        droprefer: 0,
        autorefer: 1,
        autocheck: brefcheck === '否' ? 0 : 1,
      }
      return { edittype: 'refer', options: { options: settings } }
    }
    default: {
      const viewtype = (['month', 'year'] as const).find((kind) => writtenDates[kind] === column.pattern)
      return {
        ...(typedColumns[type] ?? { edittype: column.edittype ?? 'text' }),
        ...(column.enumlist && { enumarr: column.enumlist }),
        ...(viewtype && { viewformatter: column.pattern, options: { options: { viewtype } } }),
      }
    }
  }
}
