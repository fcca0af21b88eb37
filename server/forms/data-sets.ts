/*
 * Turns the data sets that a form's file names into the entries sent to its page. Lists and
 * references get theirs from the lists' own module, while a model is written out here with its
 * fields, state fields and bodies. Other helpers answer questions about finished entries and about
 * the decimals of models.
 */
import type { DataSetEntry } from '../../common/wire/form'
import { listEntry, referEntry } from '../lists/entries'
import { columnTypeOf, isNumber, type DataModel, type ModelField } from '../records/model'
import { models } from '../records/models'
import { stateFieldsOf } from '../records/tables'

/** A data set as a form's file names it. What is none of the first three kinds is sent as it stands. */
export type DataSet =
  | { kind: 'datamodel'; code: string; model: string }
  | { kind: 'datalist'; code: string; list: string; notAutoLoad?: boolean }
  | { kind: 'refer'; code: string; refer: string }
  | ({ kind?: undefined } & DataSetEntry)

export function dataSetEntry(set: DataSet): DataSetEntry {
  switch (set.kind) {
    case 'datamodel':
      return modelEntry(set.code, set.model)
    case 'datalist':
      return { ...listEntry(set.code, set.list), ...(set.notAutoLoad ? { NotAutoLoad: 1 } : {}) }
    case 'refer':
      return referEntry(set.code, set.refer)
    // Without a kind, an entry passes only if it has both its type and its code. Otherwise it
    // leaves the switch and meets the error below, as an unknown kind does.
    case undefined:
      if (set.DataType && set.DsCode) return set
  }
  throw new Error(
    `a data set has neither a known "kind" nor a "DataType" with its "DsCode": ${JSON.stringify(set)}`,
  )
}

/** Whether a form has a data set of this code whose rows come from a query. */
export function hasQuery(dataSets: DataSetEntry[], code: string): boolean {
  return dataSets.some(
    ({ DataType, DsCode }) => DsCode === code && ['userdef', 'datamaster'].includes(DataType),
  )
}

function modelEntry(code: string, name: string): DataSetEntry {
  const model = models.get(name)
  if (!model) throw new Error(`there is no data model "${name}"`)
  return {
    DataType: 'datamodel',
    DsCode: code,
    TargetCode: model.code,
    AutoCode: model.numbering ? '1' : '0',
    Items: byName([...model.fields.map(headItem), ...stateItems(model)]),
    bodyitems: (model.bodies ?? []).map((body) => ({
      name: body.name,
      cdes: body.title,
      bempty: body.required ? '0' : '1',
      item: byName([
        { field: 'linekey', title: '行内码', dbtype: '文本', value: '', iskey: 1 },
        { field: 'line_sortno', title: '行号', dbtype: '数字', value: '' },
        ...body.fields.map(bodyItem),
      ]),
    })),
  }
}

/**
 * Of two items with one field name the later stays: state items replace model fields, and a body's
 * own fields replace the two fixed line items.
 */
const byName = <Item extends { field: string }>(items: Item[]) =>
  Object.fromEntries(items.map((item) => [item.field, item]))

function headItem(field: ModelField) {
  return {
    ...commonItem(field),
    type: field.type === 'list' ? 'list' : 'string',
    dbtype: isNumber(field) ? 'number' : 'string',
  }
}

function bodyItem(field: ModelField) {
  return { ...commonItem(field), dbtype: columnTypeOf(field) }
}

/**
 * Only an undefined precision is left out, so 0 decimals are still sent. A field without a value
 * of its own gets an empty text.
 */
function commonItem({ name, title, value = '', precision, refer }: ModelField) {
  return {
    field: name,
    title,
    value,
    ...(precision === undefined ? {} : { precision }),
    ...(refer ? { brefer: '1', reftype: refer.type, referfield: refer.from, retfield: refer.to } : {}),
  }
}

/**
 * Each name that `stateFieldsOf` can give needs its title here.
 */
function stateItems(model: DataModel) {
  const titles = { cversion: '流程版本', cstate: '审批状态', cvery: '审核人' }
  return stateFieldsOf(model).map((name) => ({
    field: name,
    title: titles[name],
    value: '',
    type: 'string',
    dbtype: 'string',
  }))
}

/** The decimals of every number in the models of a form. */
export function precisionsOf(names: string[]): { cname: string; iprecision: number }[] {
  // A name without a model adds nothing here, whereas `modelEntry` throws for it.
  const fields = names.flatMap((name) => {
    const model = models.get(name)
    return [...(model?.fields ?? []), ...(model?.bodies ?? []).flatMap((body) => body.fields)]
  })
  // Fields are known by name alone, across heads, bodies and models, and the last one counts: 2
  // decimals in a head and then 4 in a body give one entry with 4.
  const known = new Map(fields.map(({ name, precision }) => [name, precision]))
  return [...known].flatMap(([cname, iprecision]) =>
    iprecision === undefined ? [] : [{ cname, iprecision }],
  )
}
