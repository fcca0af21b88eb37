/*
 * Turns what a designer has defined as a data set into the entry that forms receive. dataSetEntry
 * writes the settings that do not depend on a target and then merges what contentOf finds: the
 * tables of a model, list or reference that targetOf has looked up, or the request settings of
 * ajax and script sets. Queries add only the names of their parameters, so their SQL is not sent
 * along. precisionsOf is separate and collects decimals from models by name.
 */
import { isOn } from '../../common/design'
import { sourceTypes } from '../../common/fields/source-types'
import type { DataSetDefinition } from '../../common/wire/data-set'
import type { DataSetEntry } from '../../common/wire/form'
import type { Company } from './company'
import { listEntry, referEntry } from './entries'
import { columnTypeOf, decimalsOf, isNumber, sectionsOf, type DataModel, type ModelField } from './model'
import { parameterNames } from './parameters'
import { statesOf } from './tables'

/** Whether its designer has written a query for it. */
export const isQuery = ({ ctype }: DataSetDefinition): boolean =>
  ctype === 'userdef' || ctype === 'datamaster'

/** A data set as forms receive it, from what its designer defined. Where its model or list is gone, its tables are empty. */
export function dataSetEntry(
  company: Company,
  definition: DataSetDefinition,
  limiting: string[] = [],
): DataSetEntry {
  const { cdscode, ctype, bnotautoload, creturntype, csql = '' } = definition
  // A parameter that the SQL names twice is asked for once, at its first place. SQL left in a
  // definition of another type is not read.
  const asked = isQuery(definition) ? [...new Set(parameterNames(csql))] : []
  return {
    DataType: ctype,
    DsCode: cdscode,
    ...(isOn(bnotautoload) && { NotAutoLoad: 1 }),
    ...(creturntype === 'object' && { ReturnType: creturntype }),
    ...(limiting.length > 0 && { LimitParams: limiting }),
    ...(asked.length > 0 && { QueryParams: asked }),
    ...contentOf(company, definition),
  }
}

/** The model, list or reference that a data set shows, or none if that is gone, and the code by which its designer chose it. */
export function targetOf(
  { models, lists, refers }: Company,
  { ctype, cvoucherno = '', clistcode = '', crefertype = '' }: DataSetDefinition,
) {
  // Only the code that belongs to the type counts: a datamodel with a leftover clistcode still
  // takes cvoucherno. Other types get an empty code and no target. Models are looked up by the
  // code as written, lists and references by its small letters, so the keys of those two maps must
  // be in small letters.
  const code = { datamodel: cvoucherno, datalist: clistcode, refer: crefertype }[String(ctype)] ?? ''
  return {
    code,
    model: ctype === 'datamodel' ? models.get(code) : undefined,
    list: ctype === 'datalist' ? lists.get(code.toLowerCase()) : undefined,
    refer: ctype === 'refer' ? refers.get(code.toLowerCase()) : undefined,
  }
}

function contentOf(company: Company, definition: DataSetDefinition): Record<string, unknown> {
  const { cdscode, ctype } = definition
  const { code, model, list, refer } = targetOf(company, definition)
  switch (ctype) {
    case 'datamodel':
      return model ? modelEntry(model) : { TargetCode: code, Items: {}, bodyitems: [] }
    case 'datalist':
      // A list that is gone still gives one table without fields, under its code in small letters.
      return list ? listEntry(list) : { Items: {}, bodyitems: [{ name: code.toLowerCase(), item: {} }] }
    case 'refer':
      // Rows of a reference go by the code of the data set, not of the reference, with or without
      // a target.
      return refer
        ? referEntry(refer, cdscode)
        : { ReferType: code, bodyitems: [{ name: cdscode.toLowerCase(), item: {} }] }
    case 'ajax':
    case 'script':
      return requestEntry(definition)
    default:
      // The query stays here.
      return {}
  }
}

/** Settings that were never made are left out. */
function requestEntry({ cparams, cmethod, cjsonurl, cjsonurl1, creqtype, cscript }: DataSetDefinition) {
  const settings = {
    AjaxPara: cparams,
    AjaxMethod: cmethod,
    AjaxUrl: cjsonurl,
    AjaxUrl1: cjsonurl1,
    ReqType: creqtype,
    Script: cscript,
  }
  // Drops empty texts as well as undefined, so a form cannot tell a cleared setting from one never
  // made.
  return Object.fromEntries(Object.entries(settings).filter(([, value]) => value))
}

/** What a data set tells of a model. */
export function modelEntry(model: DataModel) {
  // Fields of the head go into Items, followed by the states; each body becomes a table of its own
  // that begins with its key and line number. Since byName keeps the last of equal names, a state
  // replaces a head field of its name, and a body field called linekey would replace the key.
  return {
    TargetCode: model.code,
    AutoCode: model.numbering ? '1' : '0',
    KeyField: model.key,
    Items: byName([...model.fields.map(headItem), ...stateItems(model)]),
    bodyitems: (model.bodies ?? []).map((body) => ({
      name: body.name,
      cdes: body.title,
      bempty: body.required ? '0' : '1',
      item: byName([
        { field: 'linekey', title: '行内码', dbtype: sourceTypes.text, value: '', iskey: 1 },
        { field: 'line_sortno', title: '行号', dbtype: sourceTypes.number, value: '', issort: 1 },
        ...body.fields.map(bodyItem),
      ]),
    })),
  }
}

const byName = <Item extends { field: string }>(items: Item[]) =>
  Object.fromEntries(items.map((item) => [item.field, item]))

/**
 * The head knows only numbers and strings, while bodyItem gives the column type and names a type
 * for lists alone.
 */
function headItem(field: ModelField) {
  return {
    ...commonItem(field),
    type: field.type === 'list' ? 'list' : 'string',
    dbtype: isNumber(field) ? 'number' : 'string',
  }
}

function bodyItem(field: ModelField) {
  return { ...commonItem(field), dbtype: columnTypeOf(field), ...(field.type === 'list' && { type: 'list' }) }
}

/**
 * Length and precision are compared with undefined, so a 0 is passed on: a number without decimals
 * keeps its precision of 0.
 */
function commonItem(field: ModelField) {
  const { name, title, value = '', length, refer, choices } = field
  const precision = decimalsOf(field)
  return {
    field: name,
    title,
    value,
    ...(length === undefined ? {} : { length }),
    ...(precision === undefined ? {} : { precision }),
    ...(choices && { choices }),
    ...(refer ? { brefer: '1', reftype: refer.type, referfield: refer.from, retfield: refer.to } : {}),
  }
}

function stateItems(model: DataModel) {
  return statesOf(model).map(({ name, title }) => ({
    field: name,
    title,
    value: '',
    type: 'string',
    dbtype: 'string',
  }))
}

/** The decimals of every number in the models of a form. */
export function precisionsOf({ models }: Company, names: string[]): { cname: string; iprecision: number }[] {
  const fields = names
    .flatMap((name) => models.get(name) ?? [])
    .flatMap(sectionsOf)
    .flatMap((section) => section.fields)
  // Of fields with the same name, in whichever model or section, the last decides. One without a
  // precision then leaves the name out below, while a precision of 0 stays.
  const known = new Map(fields.map(({ name, precision }) => [name, precision]))
  return [...known].flatMap(([cname, iprecision]) =>
    iprecision === undefined ? [] : [{ cname, iprecision }],
  )
}
