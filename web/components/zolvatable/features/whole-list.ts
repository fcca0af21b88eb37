import { nextTick } from 'vue'
import type { OpReply } from '@common/reply'
import { parseRecord } from '@common/record-text'
import { sourceOf } from '@/components/host/bodies'
import type { Row } from '@/components/host/host'
import type { ListOptions, ListResult } from '@/components/host/lists'
import type { Grid } from '../grid'

interface Part {
  data?: Row[] | null
  totalCount?: unknown
}

/** Without rows the host can't bring them all; or it has failed, and has told the user. */
export interface WholeList {
  rows?: readonly Row[]
  hasFailed?: boolean
}

/** Rows in one answer: reading more of them at once would stop the page. */
const partLength = 20_000

/** The rows of all pages, or the first of them, as the server finds them now by the last conditions. The grid keeps its page. */
export async function wholeList(grid: Grid, enough = Infinity): Promise<WholeList> {
  const { listHost, config } = grid
  if (!listHost) return {}
  return sourceOf(config) in listHost.bodyitems ? listInParts(grid, enough) : queryOnOnePage(grid)
}

async function listInParts(grid: Grid, enough: number): Promise<WholeList> {
  const rows: Row[] = []
  for (let start = 1; ; start++) {
    const result = await load(grid, partLength, { start, export: '1' })
    if (!result?.bsuc) return { hasFailed: !!result }
    const part = partOf(result.data)
    if (!part) return {}
    for (const row of part.data ?? []) rows.push(row)
    if (!part.data?.length || rows.length >= Math.min(Number(part.totalCount), enough)) return { rows }
  }
}

/** Queries of the designer's own can only be shown: all at once, and then the former page again. */
async function queryOnOnePage(grid: Grid): Promise<WholeList> {
  const { totalCount, currentPage } = grid
  const pageSize = Number(grid.config.pagesize)
  const result = await load(grid, totalCount, { start: 1 })
  if (!result?.bsuc) return { hasFailed: !!result }
  await nextTick()
  const rows = grid.boundRows
  await load(grid, pageSize, { start: currentPage })
  return rows.length < totalCount ? {} : { rows }
}

function load({ listHost, config }: Grid, count: number, options: ListOptions): Promise<ListResult> {
  const { pagesize } = config
  const asked = { bsearch: '1', binit: '0', ispaging: true, ...options }
  return new Promise((resolve) => {
    // The host asks for as many rows as the descriptor says.
    config.pagesize = count
    listHost?.loadListData(config.name, asked, resolve)
    config.pagesize = pagesize
  })
}

/** Lists answer with their rows, references with a record that holds them. */
function partOf(reply: unknown): Part | undefined {
  const { result } = parseRecord<OpReply | undefined>(reply) ?? {}
  const part = parseRecord<Part | undefined>(result ?? reply)
  return Array.isArray(part?.data) ? part : undefined
}
