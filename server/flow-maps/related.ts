/*
 * Collects what a flow map shows for one record and turns it into short lines of text.
 * `relatedRecords` starts with one key at one node and spreads along the links, using
 * `tiedRecords` to turn the keys known at one end into those at the other. Once no link adds a
 * node, it marks which links really join found records, and `linesOf` words the records of each
 * node through its template. `unknownField` checks a template after the same cut and the same
 * rewriting by `templateFor`, so that it judges the text that `linesOf` would fill in.
 */
import { addTo } from '../../common/add-to'
import {
  usualTemplate,
  type FlowMap,
  type MapLink,
  type MapNode,
  type NodeRecords,
} from '../../common/flow/map'
import { say } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { beginningOf } from '../company/beginnings'
import { companyOf } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import { plainParts } from '../company/value-words'
import { recordFields } from '../company/tables'
import type { Fields } from '../company/where'
import type { Row, Sql } from '../core/database'
import { refuse, Refused, type CallContext } from '../core/operation'
import { yieldToOthers } from '../core/pace'
import { quoteName } from '../core/quote-name'
import { withoutHidden } from '../flows/record-task'
import { soon, withFormWords } from '../form-words/shown-fields'
import { shownRecords } from './access'
import { listedFields } from './fields'
import { tiedRecords } from './links'

type Caller = Pick<CallContext, 'db' | 'user' | 'now'>

/**
 * The keys travel as one JSON parameter, so the statement and its count of bound values stay the
 * same for one key or for thousands.
 */
const namedKeys = (keys: Iterable<string>): Sql => ({
  text: 'select value from json_each(?)',
  values: [JSON.stringify([...keys])],
})

/**
 * What belongs to a record at each node: from its own node along the links, both ways. A node is filled from those
 * that are nearest to the record, so nothing leads back to the other orders of its customer.
 */
export async function relatedRecords(
  map: FlowMap,
  current: MapNode,
  key: string,
  caller: Caller,
): Promise<NodeRecords[]> {
  const { models } = companyOf(caller.db)
  const nodes = new Map(map.nodeList.map((node) => [node.id, node]))
  // Holds the keys of each node reached so far. A node without a tied record gets no entry, so a
  // link from a node reached later may still fill it.
  const found = new Map([[current.id, new Set([key])]])

  /** What the link ties to the other end. Of an end that was not reached yet, all records that the caller sees count. */
  async function tiedBy(link: MapLink, side: 'start' | 'end', most?: number): Promise<string[]> {
    const [start, end] = [link.startId, link.endId].map((id) => {
      const data = nodes.get(id)?.meta.data ?? {}
      const model = models.get(data.voucherno ?? '')
      const known = found.get(id)
      return model && { model, keys: known ? namedKeys(known) : shownRecords(data, model, caller) }
    })
    if (!start || !end) return []
    let tied: Sql
    try {
      tied = tiedRecords(link, start, end, side)
    } catch (error) {
      // "校验" tells the designer why.
      if (error instanceof Refused) return []
      throw error
    }
    const text = most ? `${tied.text} limit ${most}` : tied.text
    const rows = await caller.db.queries.read(caller.user, { ...tied, text })
    return rows.map(({ record }) => String(record))
  }

  // Each round follows the links from the nodes that the last one added. With links A–B and B–C
  // and a start at A, the rounds add B, then C, then nothing, which ends the loop. Circles end
  // too, since a node in `found` is never entered again.
  for (let edge = new Set([current.id]); edge.size;) {
    const next = new Map<string, Set<string>>()
    for (const link of map.linkList) {
      const { startId, endId } = link
      const isForward = edge.has(startId) && !found.has(endId)
      if (!isForward && !(edge.has(endId) && !found.has(startId))) continue
      const side = isForward ? 'end' : 'start'
      const id = isForward ? endId : startId
      // Several links may lead to the same node in one round, and their keys are united.
      const keys = next.get(id) ?? new Set()
      for (const key of await tiedBy(link, side)) keys.add(key)
      if (keys.size) next.set(id, keys)
    }
    // `found` must wait for the end of the round. If a node were entered at once, the remaining
    // links to it would be skipped and their records lost.
    for (const [id, keys] of next) found.set(id, keys)
    edge = new Set(next.keys())
  }

  const neighbours = new Map<string, NodeRecords['linknode']>()
  for (const link of map.linkList) {
    const { startId, endId } = link
    // Here both ends are in `found`, so only collected records are compared, and one tied record
    // is enough to decide.
    const blink = found.has(startId) && found.has(endId) && (await tiedBy(link, 'end', 1)).length > 0
    addTo(neighbours, startId, { linknodeid: endId, blink })
    addTo(neighbours, endId, { linknodeid: startId, blink })
  }

  // The budget covers the whole map, not one node: the lines of all nodes together may use it up
  // exactly, and one more character refuses the map.
  let room = mostText
  const until = soon()
  const records: NodeRecords[] = []
  for (const node of map.nodeList) {
    const keys = [...(found.get(node.id) ?? [])]
    const viewdata = keys.length ? await linesOf(node, keys, caller, until) : []
    await yieldToOthers()
    for (const { data } of viewdata) room -= data.length
    if (room < 0) refuse('流程图上的单据内容太多，无法显示')
    // `keys` holds all that was found, while `viewdata` ends at `mostLines`, so the two can differ
    // in length.
    records.push({
      nodeid: node.meta.id,
      keys,
      viewdata,
      linknode: neighbours.get(node.id) ?? [],
    })
  }
  return records
}

/** Nobody reads on in a longer list. */
const mostLines = 200
/** In characters. */
const [longestTemplate, longestLine, mostText] = [10_000, 1000, 10_000_000]

/** The node's records as the viewer lists them, the latest numbers first. */
async function linesOf(
  { meta }: MapNode,
  keys: string[],
  caller: Caller,
  until: number,
): Promise<NodeRecords['viewdata']> {
  const { db } = caller
  const model = companyOf(db).models.get(meta.data?.voucherno ?? '')
  if (!model) return []
  const template = templateFor(model, (meta.viewtmp ?? '').slice(0, longestTemplate))
  const fields = recordFields(model)
  const columns = Array.from(fields.values(), (field) => beginningOf(field, longestLine))
  const records = db.all(
    `select ${columns.join(', ')} from ${tableOf(model)} where keyid in (select value from json_each(?))
     order by ${quoteName(model.key)} desc limit ${mostLines}`,
    JSON.stringify(keys),
  )
  // Only fields that the template names are put into words, and the bodies are left out, as a line
  // has no place for them.
  const named = model.fields.filter(({ name }) => template.includes(`{${name}}`))
  const listed = { ...model, fields: named, bodies: [] }
  const form = meta.data?.formid
  const worded = await withFormWords(caller, listed, () => records, { form, until })
  const shownOf = withoutHidden(db, caller.user.code)
  return records.map((record) => {
    const key = String(record.keyid)
    // The fields are worked out anew for each key, as what is hidden can depend on the record. A
    // line that comes out blank gives way to the record's number.
    const line = lineOf(template, recordFields(shownOf(worded, key)), record).trim()
    return { key, data: shortened(line || String(record[model.key] ?? ''), longestLine) }
  })
}

/** Stored maps name the number `ccode`, whatever field has it. */
function templateFor(model: DataModel, stored: string): string {
  // A stored template that equals the usual one without fields is rebuilt from the fields that
  // this model lists.
  if (stored.trim() === usualTemplate()) return usualTemplate(listedFields(model))
  const hasCode = model.fields.some(({ name }) => name === 'ccode')
  return hasCode ? stored : stored.replaceAll('{ccode}', `{${model.key}}`)
}

/**
 * Shared although it is global: `matchAll` works on a copy and `replace` starts from the
 * beginning, whereas `test` or `exec` would carry `lastIndex` over to the next text.
 */
const namedField = /\{(\w+)\}/g

/** What a template names although the heads of the model's records have no such field: nobody sees a value there. */
export function unknownField(model: DataModel, template = ''): string | undefined {
  const fields = recordFields(model)
  const named = [...templateFor(model, template.slice(0, longestTemplate)).matchAll(namedField)]
  return named.map(([, name = '']) => name).find((name) => !fields.has(name))
}

const lineOf = (template: string, fields: Fields, record: Row): string =>
  template.replace(namedField, (_, name: string) => {
    // A name without a field here becomes empty text, so the braces never reach the viewer.
    const field = fields.get(name)
    return field ? String(say`${plainParts(field, record[name] ?? null, longestLine)}`) : ''
  })
