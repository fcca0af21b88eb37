import { createHash } from 'node:crypto'
import { walkControls, type FormDesign } from '../../common/design'
import type { DataSetDefinition, ParameterDefinition } from '../../common/wire/data-set'
import type { DataSetEntry, FormParameter } from '../../common/wire/form'
import { companyOf, type Company } from '../company/company'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { followGrids } from '../forms/kept-for-grids'
import {
  addDataSet,
  addParameter,
  dataSetsOf,
  formsOf,
  parametersOf,
  rereadForm,
} from '../rights/stored-forms'
import { definitionOf } from './json-definitions'

/** A form as its file tells it. */
export interface FormFile {
  title: string
  /** "form" without it; "data" for a portal page, "part" for a part of one. */
  kind?: string
  /** Who may open it and use its records, joined by ","; everybody who is signed in without it. */
  rights?: string
  /** Served to everybody, for what people see before they sign in. */
  open?: boolean
  parameters?: FormParameter[]
  datasets?: DataSet[]
  btnstatus?: Record<string, string>[]
  /** Buttons that only some may use, by name. */
  buttonRights?: Record<string, string>
  /** The lines of the form's style sheet. */
  css?: string[]
  design: FormDesign
}

export type DataSet =
  | { kind: 'datamodel'; code: string; model: string }
  | { kind: 'datalist'; code: string; list: string; notAutoLoad?: boolean }
  | { kind: 'refer'; code: string; refer: string }
  | { kind: 'script'; code: string; script: string }
  /** A data source, by its code, whose reply the script makes the rows of. */
  | { kind: 'ajax'; code: string; source: string; script?: string }
  /** A query of its own, in lines, or that of the JSON definition with the same code. */
  | {
      kind: 'userdef' | 'datamaster'
      code: string
      sql?: string[]
      params?: Record<string, string | number>
      notAutoLoad?: boolean
    }
  /** Filter values that a list's form begins with. */
  | { kind: 'filter'; code: string; values: Record<string, unknown> }

/** Whether a designer has changed it, or something that belongs to it. */
const isDesigned = (db: Db, form: string): boolean =>
  db.has("select 1 from forms where id = ? and saver <> ''", form)

/** Data sets once had a saver of their own, and the form didn't know. */
export function noteDataSetSavers(db: Db): void {
  db.run(
    `update forms set saver = sets.saver from form_data_sets sets
     where form = forms.id and forms.saver = '' and sets.saver <> ''`,
  )
}

/** Whether the start has made the form and nobody has designed it since. */
export const isMade = (db: Db, id: string): boolean =>
  db.has('select 1 from taken_files where path = ?', madePath(id)) && !isDesigned(db, id)

/** Under which it is noted what a made form was made of. */
export const madePath = (id: string) => `first/${id}`

/**
 * Stores a design that comes with the company, and again when that has changed, until a designer changes it: then it is
 * theirs, also to delete, and only its rights follow. Rights that somebody has given in the database alone stay.
 */
export function followDesign(db: Db, path: string, id: string, file: FormFile, now: Date): boolean {
  const rights = file.open ? 'open' : (file.rights ?? 'user')
  const content = `${createHash('sha256').update(JSON.stringify(file)).digest('hex')} ${rights}`
  const stored = db.one<{ rights: string }>('select rights from forms where id = ?', id)
  const takenFrom = (source: string) =>
    db.one<{ path: string; content: string }>('select path, content from taken_files where path = ?', source)
  // A file of the company takes the place of a page that was made for want of one.
  const taken = takenFrom(path) ?? (stored && takenFrom(madePath(id)))
  if (taken ? !stored || taken.content === content : stored) return false
  const isGiven = stored && stored.rights !== taken?.content.split(' ')[1]
  if (isDesigned(db, id) || (taken?.content === '' && differs(db, id, file))) {
    if (!isGiven) db.run('update forms set rights = ? where id = ?', rights, id)
    // Whoever it was: from now on the form is known to be theirs.
    db.run("update forms set saver = '?' where id = ? and saver = ''", id)
    db.run('update taken_files set content = ? where path = ?', content, taken?.path ?? path)
    rereadForm(db, id)
    return false
  }
  storeFormFile(db, id, isGiven ? { ...file, open: false, rights: stored.rights } : file, now)
  db.run('delete from taken_files where path = ?', madePath(id))
  db.run('insert or replace into taken_files (path, content) values (?, ?)', path, content)
  return true
}

/**
 * For databases of a version that noted neither what a start stored nor who changed data sets and parameters: whether
 * they are others than those of the file.
 */
function differs(db: Db, id: string, { datasets = [], parameters = [] }: FormFile): boolean {
  const sets = datasets.flatMap((set) => definitionsOf(companyOf(db), id, set))
  const isOther = (stored: object[], own: object[], name: string) =>
    stored.length !== own.length ||
    own.some((entry) => {
      const twin = stored.find((one) => valueIn(one, name) === valueIn(entry, name))
      return Object.keys(entry).some((key) => key !== 'id' && valueIn(twin, key) !== valueIn(entry, key))
    })
  return (
    isOther(dataSetsOf(db, id), sets, 'cdscode') ||
    isOther(
      parametersOf(db, id),
      parameters.map((parameter) => parameterOf(id, parameter)),
      'cparaname',
    )
  )
}

const valueIn = (entry: object | undefined, key: string) =>
  String((entry as Record<string, unknown>)?.[key] ?? '')

/** Stores the form of a file, or finds the fault in it. Whoever has its former design open is told when saving. */
export function storeFormFile(db: Db, id: string, file: FormFile, now = new Date()): void {
  const {
    title,
    kind = 'form',
    rights = 'user',
    open = false,
    parameters = [],
    datasets = [],
    css = [],
  } = file
  const { design } = file
  checkDesign(title, design)
  if (datasets.filter((set) => set.kind === 'datamodel').length > 1) throw new Error('has two data models')
  const form = { title, ...(css.length && { css: css.join('\n') }), ...design.form }
  db.transaction(() => {
    const former = db.one<{ design: string; stamp: number }>(
      'select design, stamp from forms where id = ?',
      id,
    )
    followGrids(db, id, former?.design ?? '', design)
    db.run('delete from form_data_sets where form = ?', id)
    // In a former version designers changed them, and the form went on following its file.
    db.run("delete from form_parameters where form = ? and saver = ''", id)
    const kept = new Set(parametersOf(db, id).map(({ cparaname }) => cparaname))
    db.run(
      `insert or replace into forms
         (id, kind, title, rights, button_rights, filters, design, button_states, stamp, saved)
       values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      kind,
      title,
      open ? 'open' : rights,
      JSON.stringify(file.buttonRights ?? {}),
      JSON.stringify(datasets.flatMap(filterEntry)),
      JSON.stringify({ ...design, form }),
      JSON.stringify(file.btnstatus ?? []),
      former ? former.stamp + 1 : 0,
      former ? timeOf(now) : '',
    )
    for (const definition of datasets.flatMap((set) => definitionsOf(companyOf(db), id, set)))
      addDataSet(db, definition)
    for (const parameter of parameters)
      if (!kept.has(parameter.cparaname)) addParameter(db, parameterOf(id, parameter))
  })
  formsOf(db).delete(id)
  rereadForm(db, id)
}

function checkDesign(title: string, design: FormDesign | undefined): void {
  if (!title) throw new Error('lacks its title')
  if (!Array.isArray(design?.list)) throw new Error('the design lacks its list of controls')
  const keys = [...walkControls(design.list)].map((control) => control.key).filter(Boolean)
  const twin = keys.find((key, index) => keys.indexOf(key) !== index)
  if (twin) throw new Error(`two controls have the key "${twin}"`)
}

const filterEntry = (set: DataSet): DataSetEntry[] =>
  set.kind === 'filter' ? [{ DataType: 'filter', DsCode: set.code, Items: set.values, filteritems: [] }] : []

function definitionsOf(company: Company, formid: string, set: DataSet): DataSetDefinition[] {
  if (set.kind === 'filter') return []
  const common = { formid, id: '', cdscode: set.code, ctype: set.kind, bnotautoload: false }
  return [{ ...common, creturntype: 'array', ...settingsOf(company, set) }]
}

function settingsOf(
  { folder, models, lists, refers }: Company,
  set: Exclude<DataSet, { kind: 'filter' }>,
): Partial<DataSetDefinition> {
  switch (set.kind) {
    case 'datamodel':
      return { cvoucherno: known(models, set.model, 'data model') }
    case 'datalist':
      return {
        clistcode: known(lists, set.list, 'list'),
        bnotautoload: set.notAutoLoad ?? false,
      }
    case 'refer':
      return { crefertype: known(refers, set.refer, 'reference') }
    case 'script':
      return { cscript: set.script, cparams: '{}' }
    case 'ajax':
      return {
        cjsonurl: set.source,
        cmethod: 'get',
        cparams: '{}',
        ...(set.script && { cscript: set.script }),
      }
    case 'userdef':
    case 'datamaster': {
      const { sql, params } = set.sql
        ? { sql: set.sql.join('\n'), params: JSON.stringify(set.params ?? {}) }
        : definitionOf(folder, set.code)
      return { csql: sql, cparams: params, bnotautoload: set.notAutoLoad ?? false }
    }
  }
}

function known(all: ReadonlyMap<string, unknown>, name: string, kind: string): string {
  if (!all.has(name)) throw new Error(`there is no ${kind} "${name}"`)
  return name
}

function parameterOf(formid: string, { cparaname, ...settings }: FormParameter): ParameterDefinition {
  return {
    formid,
    cparaname,
    cparatitle: cparaname,
    cparatype: 'string',
    ...settings,
    cdefvalue: String(settings.cdefvalue ?? ''),
    ballownull: String(settings.ballownull ?? 'False'),
  }
}

/** In former versions the scripts of forms held the title under which these were made, and went on with it. */
export function nameRecordsByForms(db: Db): void {
  const made = new Set([...companyOf(db).models.values()].map(({ title }) => title))
  const forms = "select id, title, design from forms where instr(design, 'this.nameRecord(')"
  for (const { id, title, design } of db.all<{ id: string; title: string; design: string }>(forms)) {
    const renewed = design.replace(
      /(this\.nameRecord\()(\\"|')(.*?)\2/g,
      (call, start: string, _, name: string) => (made.has(name) || name === title ? `${start}''` : call),
    )
    if (renewed !== design) db.run('update forms set design = ?, stamp = stamp + 1 where id = ?', renewed, id)
  }
}
