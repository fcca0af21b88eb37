import type { DataModelEntry, DataModelField, DataModelTable } from '@common/wire/data-model'
import { getLang } from '@/lib/translation'

/** A data set as the panel draws it. */
export interface EntryBlock {
  caption: string
  tables: TableRow[]
}

/** One line of a block. With fields it unfolds, and those can be dragged onto the canvas. */
export interface TableRow {
  label: string
  icon: string
  fields?: readonly DataModelField[]
}

/** What a line itself is dragged as: its grid, where it has nothing else. */
export const gridOf = ({ fields = [] }: TableRow): DataModelField | undefined =>
  fields.length === 1 && fields[0]?.type === 'table' ? fields[0] : undefined

const grid = 'el-icon-s-grid'
const notebook = 'el-icon-notebook-2'

interface EntryKind {
  caption: string
  tables(entry: DataModelEntry): TableRow[]
}

const single = ({ modelcode }: DataModelEntry): TableRow[] => [{ label: modelcode, icon: grid }]

const entryKinds: Record<DataModelEntry['modeltype'], EntryKind> = {
  datamodel: {
    caption: '数据模型',
    tables: ({ list }) =>
      list.map((table) =>
        isHead(table)
          ? {
              label: `${getLang(table.label ?? '')}[${table.modelcode ?? ''}]`,
              icon: notebook,
              fields: table.fields,
            }
          : {
              label: `${getLang(table.label ?? '')}[${table.fields[0]?.datasource ?? ''}]`,
              icon: 'el-icon-bank-card',
              fields: table.fields,
            },
      ),
  },
  ajax: {
    caption: '异步请求',
    tables(entry) {
      const fields = entry.list[0]?.fields ?? []
      if (!fields.length) return single(entry)
      return [{ label: `${getLang('异步请求')}[${entry.modelcode}]`, icon: notebook, fields }]
    },
  },
  script: { caption: '函数', tables: single },
  userdef: { caption: '自定义数据源', tables: single },
  datamaster: { caption: '主数据集', tables: single },
  datalist: {
    caption: '数据列表',
    tables: ({ list, listcode }) =>
      list.map(({ label, fields }, index) => ({
        label: getLang((index ? label : listcode) ?? ''),
        icon: notebook,
        fields,
      })),
  },
  refer: {
    caption: '参照',
    tables: ({ list, refertype }) =>
      list.map(() => ({ label: refertype ?? '', icon: notebook, fields: list[0]?.fields ?? [] })),
  },
}

/** Data sets of a kind that designers don't know are left out. */
export function entryBlocks(entries: readonly DataModelEntry[]): EntryBlock[] {
  return entries.flatMap((entry) => {
    if (!Object.hasOwn(entryKinds, entry.modeltype)) return []
    const { caption, tables } = entryKinds[entry.modeltype]
    return { caption: `${getLang(caption)}[${entry.modelcode}]`, tables: tables(entry) }
  })
}

/** Puts the head fields of data models in descending order of their titles, in which the first "[" does not count. */
export function sortHeadFields(entries: readonly DataModelEntry[]): void {
  for (const { modeltype, list } of entries) {
    if (modeltype === 'datamodel') list.find(isHead)?.fields.sort(byTitleDescending)
  }
}

const isHead = ({ bhead }: DataModelTable) => String(bhead) === '1'
const sortKey = ({ title }: DataModelField) => (title ?? '').replace('[', '')

function byTitleDescending(one: DataModelField, other: DataModelField): number {
  const [first, second] = [sortKey(one), sortKey(other)]
  return first === second ? 0 : first < second ? 1 : -1
}

const fieldIcons: Record<string, string> = {
  text: 'icon-input',
  date: 'icon-date',
  time: 'icon-time',
  textarea: 'icon-diy-com-textareat',
  number: 'icon-number',
  radio: 'icon-radio-active',
  checkbox: 'icon-check-box',
  select: 'icon-select',
  table: 'icon-table',
}

export const fieldIcon = ({ type = '' }: DataModelField): string =>
  `icon iconfont ${fieldIcons[type] ?? 'icon-ad-icon-tooltip'}`
