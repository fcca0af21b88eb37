import { addTo } from '../../common/add-to'
import { isEmptyText } from '../../common/blank'
import { tableOf, type DataModel } from '../company/model'
import { timeOf } from '../core/dates'
import type { CallContext } from '../core/operation'
import { eachInPieces, mapInPieces, yieldToOthers } from '../core/pace'
import type { ImportRow } from './check'
import { headingOf, isMeant, type Column } from './columns'
import { linkField } from './fields'
import type { SheetRow } from './limits'
import { digest } from './staged-rows'

/**
 * The name under which rows keep what their file said, whatever is corrected before they are saved. No field has it. It holds
 * two digests: by fields and by headings.
 */
const sourceName = '_source'
const sourceLength = 32
/** Whoever enters the same again later means it. */
const keptDays = 30

function sourcesOf({ [sourceName]: sources }: ImportRow): string[] {
  const isKnown = typeof sources === 'string' && sources.length === 2 * sourceLength
  return isKnown ? [sources.slice(0, sourceLength), sources.slice(sourceLength)] : []
}

/**
 * What is kept with the record. Once a column has been pointed at another field, the same file will say something else by its
 * fields the next time.
 */
export function sourceOf(row: ImportRow): string {
  const [byField = '', byHeading = ''] = sourcesOf(row)
  return row._pointed ? byHeading : byField
}

/** Two digests. */
interface Content {
  byField: string
  byHeading: string
}

/** What a row of a file says, however its columns are ordered and its records numbered. */
export function contentOf(row: SheetRow, columns: readonly Column[]): Content {
  const filled = columns.filter(({ field }) => field !== linkField.name && !isEmptyText(row[field]))
  const digestBy = (nameOf: (column: Column) => string, named: readonly Column[]) =>
    digest(named.map((column) => JSON.stringify([nameOf(column), String(row[column.field]).trim()])).sort())
  return {
    byField: digestBy(({ field }) => field, filled.filter(isMeant)),
    byHeading: digestBy(headingOf, filled),
  }
}

/** Notes in each row what the file says of its record. */
export async function noteSources(rows: readonly ImportRow[], contents: readonly Content[]): Promise<void> {
  const records = new Map<string, Content[]>()
  await eachInPieces(rows.entries(), ([place, { link_id }]) =>
    addTo(records, link_id, contents[place] ?? { byField: '', byHeading: '' }),
  )
  const digestOf = (texts: string[]) => digest(texts).slice(0, sourceLength)
  const sources = new Map<string, string>()
  await eachInPieces(records, ([link, own]) =>
    sources.set(
      link,
      digestOf(own.map(({ byField }) => byField)) + digestOf(own.map(({ byHeading }) => byHeading)),
    ),
  )
  await eachInPieces(rows, (row) => (row[sourceName] = sources.get(row.link_id)))
}

interface StoredBefore {
  /** When the last of them was stored. */
  time: string
  /** The records of the file, by their `link_id`. */
  links: string[]
}

/** Which records of a file its user has imported before, also from another file, and not deleted since. */
export async function storedBefore(
  { db, user, now }: CallContext,
  model: DataModel,
  rows: readonly ImportRow[],
): Promise<StoredBefore> {
  const sources = new Map(await mapInPieces(rows, (row) => [row.link_id, sourcesOf(row)] as const))
  const oldest = timeOf(new Date(now.getTime() - keptDays * 86_400_000))
  const wanted = [...new Set([...sources.values()].flat())]
  const counts = new Map<string, number>()
  let last = ''
  for (let start = 0; start < wanted.length; start += 2000) {
    const found = db.all<{ source: string; count: number; time: string }>(
      `select source, count(*) as count, max(time) as time from record_log l
       where source <> '' and source in (select value from json_each(?)) and person = ? and model = ? and time > ?
         and exists (select 1 from ${tableOf(model)} where keyid = l.record_key and zolva_company = ?)
       group by source`,
      JSON.stringify(wanted.slice(start, start + 2000)),
      user.code,
      model.code,
      oldest,
      user.company,
    )
    for (const { source, count, time } of found) {
      counts.set(source, count)
      if (time > last) last = time
    }
    await yieldToOthers()
  }
  // A file may say the same of two records, of which one is new.
  const isStored = (source: string) => {
    const left = counts.get(source) ?? 0
    counts.set(source, left - 1)
    return left > 0
  }
  return { time: last, links: [...sources].flatMap(([link, own]) => (own.some(isStored) ? link : [])) }
}
