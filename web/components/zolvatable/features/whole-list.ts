import type { OpReply } from '@common/reply'
import { parseRecord } from '@common/record-text'
import { sourceOf } from '@/components/host/bodies'
import type { Row } from '@/components/host/host'
import type { ListResult } from '@/components/host/lists'
import type { Grid } from '../grid'

interface Part {
  data?: Row[] | null
  totalCount?: unknown
}

/** Rows in one answer: reading more of them at once would stop the page. */
const partLength = 20_000

/**
 * The rows of all pages, as the server finds them now by the list's last conditions. Those that the grid shows stay.
 * Nothing when the host doesn't load this list by pages, or when it has told the user what failed.
 */
export async function wholeList(grid: Grid): Promise<{ rows?: Row[]; hasFailed?: boolean }> {
  const { listHost, config } = grid
  if (!listHost) return {}
  const source = sourceOf(config)
  const conditions = listHost.remotefilter[source]
  const rows: Row[] = []
  try {
    for (let page = 1; ; page++) {
      const result = await askPart(grid, page)
      if (!result?.bsuc) return { hasFailed: !!result }
      const part = partOf(result.data)
      if (!part) return {}
      for (const row of part.data ?? []) rows.push(row)
      if (!part.data?.length || rows.length >= Number(part.totalCount)) return { rows }
    }
  } finally {
    // They also say which page is shown.
    listHost.remotefilter[source] = conditions
  }
}

function askPart({ listHost, config }: Grid, page: number): Promise<ListResult> {
  const { pagesize } = config
  const options = { bsearch: '1', binit: '0', start: page, ispaging: true, export: '1' }
  return new Promise((resolve) => {
    // The host asks for as many rows as the descriptor says.
    config.pagesize = partLength
    listHost?.loadListData(config.name, options, resolve)
    config.pagesize = pagesize
  })
}

/** Lists answer with their rows, references with a record that holds them. */
function partOf(reply: unknown): Part | undefined {
  const { result } = parseRecord<OpReply | undefined>(reply) ?? {}
  const part = parseRecord<Part | undefined>(result ?? reply)
  return Array.isArray(part?.data) ? part : undefined
}
