import type { Condition } from '../../common/condition/parse'
import { recordsIn } from '../../common/design'
import { constantOf, type FieldPair, type MapLink } from '../../common/flow/map'
import { say } from '../../common/sentence'
import { knownPlace, valuesAt, type FieldPlace } from '../company/field-places'
import type { DataModel, ModelField } from '../company/model'
import { whereOf } from '../company/where'
import { textOf } from '../core/call'
import type { Db, Sql } from '../core/database'
import { guest, refuse } from '../core/operation'
import { checkCompared, rowsOfModel } from '../form-words/compared-names'

/** One end of a link: the records of a model that count there. */
export interface LinkEnd {
  model: DataModel
  /** Selects their keys. */
  keys: Sql
}

/** The records of an end, as `record`, with the values that the link compares, as v0, v1 and so on. */
function comparedValues({ model, keys }: LinkEnd, pairs: { own: string; other: string }[]): Sql {
  const places = new Map<string, FieldPlace>()
  const fields = new Map<string, ModelField>()
  const tests: Condition[] = []
  pairs.forEach(({ own, other }, index) => {
    if (constantOf(own) !== undefined) return
    const name = `v${index}`
    const place = knownPlace(model, own.trim())
    places.set(name, place)
    fields.set(name, { ...place.field, name })
    const value = constantOf(other)
    if (value !== undefined) tests.push({ kind: 'compare', field: name, comparison: '=', value })
  })
  const where = whereOf(tests, fields)
  return {
    text: `select * from (${valuesAt(model, places, `head.keyid in (${keys.text})`)}) where ${where.text}`,
    values: [...keys.values, ...where.values],
  }
}

const mostPairs = 100

const pairsOf = (link: MapLink) =>
  recordsIn<FieldPair>(link.meta?.condition).map(({ from, to }) => ({ from: textOf(from), to: textOf(to) }))

/** Refuses a link that ties no records, whatever these hold. */
export function checkLink(db: Db, link: MapLink, start: DataModel, end: DataModel): void {
  const caller = { db, user: guest }
  tiedRecords(link, { model: start, keys: noKeys }, { model: end, keys: noKeys }, 'end')
  const constants = pairsOf(link).flatMap(({ from, to }) => [
    { model: start, own: from, value: constantOf(to) },
    { model: end, own: to, value: constantOf(from) },
  ])
  for (const { model, own, value } of constants) {
    if (value === undefined || constantOf(own) !== undefined) continue
    const { field, body } = knownPlace(model, own.trim())
    const rows = rowsOfModel(caller, model).get(body?.name ?? '')
    if (rows) checkCompared(caller, rows, { kind: 'compare', field: field.name, comparison: '=', value })
  }
}

const noKeys: Sql = { text: "''", values: [] }

/** The records at one end of the link that it ties to some at the other end, as `record`. */
export function tiedRecords(link: MapLink, start: LinkEnd, end: LinkEnd, side: 'start' | 'end'): Sql {
  const pairs = pairsOf(link)
  if (!pairs.length) refuse('没有关联条件')
  if (pairs.length > mostPairs) refuse(say`关联条件不能超过 ${mostPairs} 个`)
  if (pairs.some(({ from, to }) => !from.trim() || !to.trim())) refuse('关联条件设置不完整')
  const starts = comparedValues(
    start,
    pairs.map(({ from, to }) => ({ own: from, other: to })),
  )
  const ends = comparedValues(
    end,
    pairs.map(({ from, to }) => ({ own: to, other: from })),
  )
  const constants = pairs.map(({ from, to }) => [constantOf(from), constantOf(to)] as const)
  const never = constants.some(([from, to]) => from !== undefined && to !== undefined && from !== to)
  // Two records that both lack a value have nothing in common.
  const equal = constants.flatMap(([from, to], index) =>
    from === undefined && to === undefined ? [`s.v${index} = e.v${index} and s.v${index} <> ''`] : [],
  )
  return {
    text: `select distinct ${side === 'start' ? 's' : 'e'}.record from (${starts.text}) s join (${ends.text}) e
      on ${[never ? '0' : '1', ...equal].join(' and ')}`,
    values: [...starts.values, ...ends.values],
  }
}
