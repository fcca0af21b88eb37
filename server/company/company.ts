import { readFileSync } from 'node:fs'
import type { Tag } from '../../common/wire/form'
import type { PublicFunction, Tile } from '../../common/wire/frame'
import { openDatabase, type Db, type SqlValue } from '../core/database'
import { refuseUnknown, type CallContext } from '../core/operation'
import type { Access } from './access'
import type { Checked } from './checks'
import type { CompanyFolder } from './folder'
import { sectionsOf, tableOf, viewsOf, type DataModel } from './model'
import type * as files from './shapes'
import type { Sources } from './source'
import { orderTriggers, renewOrder } from './stored-order'
import { sortingIndexes, tableSql } from './tables'

/** What a company is. Its people, its records and what its designers make stand in its database. */
export type Company = CompanyFiles & CompanyCode

/** What the files of its folder tell: see `read-company.ts`. Nobody changes it on the server. */
export interface CompanyFiles {
  folder: CompanyFolder
  staff: Staff
  menu: MenuEntry[]
  languages: Language[]
  models: ReadonlyMap<string, DataModel>
  lists: Sources
  /** Reference types: the lists that fields of records are filled from. */
  refers: Sources
  /** The functions that phones offer, in a browser as in the phone app. */
  mobileMenu: MobileEntry[]
  imageMenus: ReadonlyMap<string, ImageMenu>
  /** Scripts that all forms may call. */
  functions: PublicFunction[]
  /** Tags to choose from, by their class. */
  tags: ReadonlyMap<string, Tag[]>
  /** The paths of the documents that come with the company. */
  documents: string[]
  documentTemplates: ReadonlyMap<string, DocumentTemplate>
  connections: Connection[]
  samples: Samples
}

/** What the server does for this company alone. */
interface CompanyCode {
  /** Stands over the sign-in form, where that is not the name of its first company. */
  platformName?: string
  /** Its people share a first password, which the start prints. */
  isForTrial?: boolean
  /** Where it works, when that is not where the server stands. */
  timeZone?: string
  /** The records that each model begins with. */
  rows: ReadonlyMap<string, RowSource>
  /** Whatever else it begins with, when its tables have just been filled. */
  begin?(db: Db, now: Date): void
  /** What its data folder holds beside the database. Each start asks for it. */
  fillFolder?(db: Db, dataFolder: string, now: Date): Promise<void>
  /** By the code under which forms and scripts ask for it. */
  actions: ReadonlyMap<string, ServerAction>
  /** By "class name.method". */
  methods: ReadonlyMap<string, ServerMethod>
  /** What automatic nodes of approval flows do, by assembly and class. A refusal stops the flow. */
  flowComponents: ReadonlyMap<string, (call: FlowComponentCall) => void>
}

/** Who works there. Codes name departments and people to each other. */
export interface Staff {
  companies: Checked<typeof files.companiesFile>
  departments: Department[]
  /** Names of positions, by the codes that people have. */
  positions: Record<string, string>
  people: Person[]
  attendance: AttendanceGroup[]
}

/** Where and when people check in for work by phone. */
export type AttendanceGroup = Checked<typeof files.attendanceFile>[number]

export type Department = Checked<typeof files.departmentsFile>[number]

export type Person = Checked<typeof files.peopleFile>[number]

export interface MenuEntry {
  code: string
  name: string
  page?: string
  openType?: 'inner' | 'newwin'
  /** Those of the entry above without them. */
  rights?: string
  icon?: string
  workItem?: boolean
  items?: MenuEntry[]
}

/** A function or a group of phones. */
export interface MobileEntry extends Tile {
  rights?: string
  children?: MobileEntry[]
}

export type Language = Checked<typeof files.translationsFile>[number]

/** A record to begin with: a value for each field, the rows of each body, and its own key where others name it. */
export type StartRow = { [name: string]: SqlValue | StartRow[] }

/** Rows that are made up can be any number. */
export type RowSource = (count?: number) => StartRow[]

/** A picture whose parts lead somewhere: what a click does is up to the page that shows it. */
export interface ImageMenu {
  picture: string
  /** Corners in the picture's own pixels, and whatever the page's script needs of a part. */
  areas: { shape: string; coord: string; [more: string]: string }[]
}

/** Makes documents of records. */
export interface DocumentTemplate {
  model: string
  file: string
  tables?: { itable: number; cbodytitle: string; cfield: string; icol: number }[]
}

/** A database that data-processing processes and the queries of data sets read. None of them holds anything of the platform's own. */
export type Connection = Checked<typeof files.connectionsFile>[number]

/** What stands for the answers of services that exist elsewhere only. */
export interface Samples {
  company: Record<string, unknown>
  invoice: Record<string, unknown>
  formulaParameters: Record<string, unknown[]>
  /** The only targets of connection tests. */
  connections: { connstr: string; dbtype: string }[]
  ftpHosts: string[]
}

export interface ServerAction {
  rights: Access
  /** Also for those to whom a task opens the form of `rights`. Only for what tells nothing of the form's other records. */
  forTasks?: boolean
  run(fields: Record<string, string>, context: CallContext): unknown
}

export interface ServerMethod {
  title: string
  /** As formulas write them. */
  parameters: string
  description: string
  /** Takes the one text that its caller passes. */
  run(para: string): unknown
}

interface FlowComponentCall {
  db: Db
  model: string
  key: string
  now: Date
}

const companies = new WeakMap<Db, Company>()
const dataFolders = new WeakMap<Db, string>()

/** Opens the database of a company: the platform's own tables, and those of the company's data models. */
export function openCompany(dataFolder: string, company: Company): Db {
  const platformTables = readFileSync(new URL('../schema.sql', import.meta.url), 'utf8')
  const models = [...company.models.values()]
  const recordTables = [...models.map(tableSql), ...models.flatMap((model) => orderTriggers(company, model))]
  const schema = [platformTables, ...recordTables, ...sortingIndexes(company)].join('\n')
  const db = openDatabase(dataFolder, schema, (name) => placeIn(company, name))
  renewOrder(db, company)
  renewViews(db, company)
  companies.set(db, company)
  dataFolders.set(db, dataFolder)
  return db
}

/** Each start makes them anew, as the models' files have them now. */
function renewViews(db: Db, { folder, models }: Company): void {
  db.transaction(() => {
    for (const { name } of db.all("select name from sqlite_master where type = 'view'"))
      db.run(`drop view ${name}`)
    for (const model of models.values())
      folder.within(`models/${model.code}.json`, () => {
        for (const [name, condition] of viewsOf(model)) {
          db.run(`create view ${name} as select * from ${tableOf(model)} where (${condition}\n)`)
          // Only now the database looks for the fields that the condition names.
          db.all(`select 1 from ${name} limit 0`)
        }
      })
  })
}

/** The file and entry behind a table, or a column of one, such as "vo_loan.cdevice". */
export function placeIn({ models }: Company, name: string): string {
  const [table, column] = name.split('.')
  for (const model of models.values()) {
    const section = sectionsOf(model).find((one) => one.table === table)
    const entry = [section?.body, column].filter(Boolean).join('.') || 'key'
    if (section) return `"${entry}" in models/${model.code}.json`
  }
  return name
}

/** The company whose database this is. */
export function companyOf(db: Db): Company {
  const company = companies.get(db)
  if (!company) throw new Error('This database was not opened by openCompany')
  return company
}

export const dataFolderOf = (db: Db): string => dataFolders.get(db) ?? ''

export function findModel(db: Db, code: string): DataModel {
  return companyOf(db).models.get(code) ?? refuseUnknown('数据模型', code)
}
