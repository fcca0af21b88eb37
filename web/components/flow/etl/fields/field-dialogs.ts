/*
 * Describes, as one table, the dialog in which the fields of each kind of node are edited.
 * `dialogOf` takes the name in a node's settings and finds the entry that lists it, or undefined
 * for a name that none lists. The entry then tells which list of the node its grid edits and with
 * which columns, and brings the steps that prepare the dialog and refresh its rows. Those steps
 * get the page and the node as arguments, so the entries hold no state and serve every node of
 * their kinds.
 */
import type { GridColumn } from '@common/design'
import type { LinkFault } from '@common/etl/links'
import type { EtlMeta, EtlNode } from '@common/etl/process'
import type { EtlPage } from '../page'
import * as column from './columns'
import {
  linkSet,
  offerColumns,
  openResult,
  refreshJoin,
  refreshOutput,
  refreshSorts,
  refreshSums,
  refreshUnion,
  setUnionField,
} from './refreshes'

/**
 * Neither title nor grid name tells one dialog from another: 字段设置 is the title of two entries, and
 * `tbfields1` is the grid of three. Only `kinds` does. A step that an entry lacks isn't needed for
 * its kinds: the filter dialog, for instance, has neither `open` nor `refresh`.
 */
export interface FieldDialog {
  title: string
  /** The nodes whose settings it shows. */
  kinds: readonly string[]
  /** The settings that it edits, where that is more than the list. */
  keys?: readonly (keyof EtlMeta)[]
  /** It has a form of its own, above or beside the grid, and only its close mark leaves it. */
  form?: 'join' | 'filter'
  note?: string
  /** The name of the grid, and the list whose rows it edits. */
  grid: string
  /**
   * The sort dialog alone works on `sortfields`, where list and grid happen to have the same name.
   * Elsewhere the names differ, so one can't stand in for the other.
   */
  list: 'fields' | 'sortfields'
  /**
   * Whether a field can be edited is settled here for each dialog: `orifieldname` can be typed for
   * a table but is only shown for an aggregate.
   */
  cols: readonly GridColumn[]
  /** Makes the copy ready that it edits. A fault keeps it closed. */
  open?(page: EtlPage, node: EtlNode): LinkFault | undefined
  /** "刷新字段" */
  refresh?(page: EtlPage, node: EtlNode): unknown
  /** Rows are written by hand. */
  adds?: boolean
}

/**
 * These are the shared column objects themselves, not copies. Builders that few entries need stay
 * behind `column.`, as `column.tick` does.
 */
const { ticks, place, order, shown, text, title, shownTitle, type, shownType, digits } = column

/**
 * The API list uses this array as it is. The Excel list spreads it into a new one before it adds
 * `fieldtitle1`, so that column doesn't reach the API dialog.
 */
const writtenCols = [ticks, order, text('fieldname', '字段名称', '170%'), type, title]
/**
 * `as const` keeps 'fields' a literal type; widened to string, it would no longer fit `list` in
 * the entries that spread this.
 */
const written = { list: 'fields', adds: true } as const

/**
 * The first entry that lists a name wins, so a name belongs in one entry only; a second one would
 * never be reached. For example, 'csvin' finds the Excel list with the grid `apifieldsconfig`,
 * while 'csvout' finds a dialog on `tbfields1`.
 */
const dialogs: readonly FieldDialog[] = [
  {
    title: '关联设定',
    kinds: ['link', 'link1'],
    form: 'join',
    keys: ['linktype', 'maintable', 'linklist', 'linklistori', 'deflink', 'fields'],
    grid: 'fieldlist1',
    list: 'fields',
    open: linkSet,
    refresh: refreshJoin,
    cols: [
      ticks,
      order,
      shown('orifieldname', '原始字段名称', '190%'),
      shown('fieldname', '字段名称', '190%'),
      shownType,
      shownTitle,
    ],
  },
  {
    title: '字段设定-表',
    kinds: ['tablein', 'sqlin', 'prod'],
    grid: 'tbfields',
    list: 'fields',
    // `getSchema` isn't told the node, so it goes by what the page has open. Its result is handed
    // back so that the caller can wait for the columns.
    refresh: (page) => page.getSchema(),
    cols: [
      ticks,
      place,
      order,
      text('orifieldname', '原始字段名', '160%'),
      text('fieldname', '字段别名', '160%'),
      type,
      title,
      digits,
    ],
  },
  {
    title: '字段设定-表合并',
    kinds: ['union', 'union1'],
    grid: 'tbfields',
    list: 'fields',
    open: setUnionField,
    refresh: refreshUnion,
    cols: [ticks, place, order, shown('fieldname', '字段名', '200%'), shownType, shownTitle],
  },
  {
    title: '聚合设定',
    kinds: ['sum', 'sum1'],
    grid: 'sumfields',
    list: 'fields',
    refresh: refreshSums,
    cols: [
      ticks,
      order,
      place,
      shown('orifieldname', '原始字段名', '160%'),
      text('fieldname', '字段别名', '160%'),
      shownType,
      title,
      column.tick('bgroup', '分组字段', 84, '否'),
      column.select('sumtype', '聚合方式', 100, [
        ['sum', '合计'],
        ['min', '最小值'],
        ['max', '最大值'],
        ['avg', '平均值'],
        ['count', '计数'],
        ['', '无'],
      ]),
    ],
  },
  {
    title: '排序设定',
    kinds: ['sort', 'sort1'],
    grid: 'sortfields',
    list: 'sortfields',
    refresh: refreshSorts,
    cols: [
      ticks,
      place,
      order,
      shown('fieldname', '字段名', '190%'),
      shownType,
      shownTitle,
      column.select('sorttype', '排序方式', 110, [
        ['asc', '升序'],
        ['desc', '降序'],
        ['', '无'],
      ]),
    ],
  },
  {
    title: '过滤设定',
    kinds: ['filter'],
    form: 'filter',
    keys: ['filtertype', 'filterlist', 'deffilter'],
    grid: 'fieldlist',
    list: 'fields',
    cols: [
      ticks,
      shown('sortno', '顺序号', 76, { align: 'right', headeralign: 'right' }),
      shown('fieldname', '字段名称', '200%'),
      shownType,
      shownTitle,
    ],
  },
  {
    title: '字段映射',
    kinds: ['tableout'],
    grid: 'tbfields1',
    list: 'fields',
    open: offerColumns,
    // The order counts: the comma runs `refreshOutput` first, drops its result and returns that of
    // `getSchema`, which is what a caller can wait for.
    refresh: (page, node) => (refreshOutput(page, node), page.getSchema()),
    cols: [
      ticks,
      text('fieldname', '字段名称', '160%'),
      column.suggested('tofieldname', '目标字段名', '170%', ['targetcolumns', 'cfieldname']),
      type,
      title,
      digits,
      column.tick('bkey', '主键', 64, ''),
    ],
  },
  {
    ...written,
    title: 'API字段列表',
    kinds: ['webapiin'],
    grid: 'apifieldsconfig',
    cols: writtenCols,
  },
  {
    ...written,
    title: 'Excel字段列表',
    kinds: ['excelin', 'csvin'],
    note: 'excel字段名可用逗号分隔，填写多个，系统按照这里的名称匹配对应的字段名，如果不填，只按照字段描述匹配',
    grid: 'apifieldsconfig',
    cols: [...writtenCols, text('fieldtitle1', 'Excel字段名', '190%')],
  },
  {
    title: '字段设置',
    kinds: ['excelout', 'csvout'],
    grid: 'tbfields1',
    list: 'fields',
    refresh: refreshOutput,
    cols: [
      ticks,
      shown('fieldname', '字段名称', '190%'),
      text('width', '宽度', 80),
      shownType,
      title,
      digits,
    ],
  },
  {
    title: '字段设置',
    kinds: ['dataout'],
    grid: 'tbfields1',
    list: 'fields',
    open: openResult,
    refresh: refreshOutput,
    cols: [
      ticks,
      shown('orifieldname', '原始字段名称', '170%'),
      text('fieldname', '字段别名', '170%'),
      text('width', '宽度', 80),
      type,
      title,
      digits,
    ],
  },
]

/** The dialog that belongs to the kind of a node. */
export const dialogOf = ({ name }: EtlMeta): FieldDialog | undefined =>
  dialogs.find(({ kinds }) => kinds.includes(name))
