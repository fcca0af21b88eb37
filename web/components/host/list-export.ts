/*
 * Exports a grid's list along one of two ways. The grid does it itself when its rows are no data
 * list, or when a header filter or a computed column makes its content differ from what the server
 * knows. Otherwise the list is loaded once more with an export flag, and the download address is
 * built from the answer or, in one edition, from the design alone. The user is then asked whether
 * to download.
 */
import { addressPart } from '@common/address-part'
import type { TableDescriptor } from '@common/design'
import { columnKind, namedField } from '@common/fields/column-kinds'
import { parseRecord } from '@common/record-text'
import { withBusy } from '@/lib/busy'
import { encode } from '@/lib/encoding'
import { toast } from '@/lib/messages'
import { openLate } from '@/lib/page/open-late'
import { TransportError } from '@/lib/request/failure'
import { languageQuery } from '@/lib/files/addresses'
import { server } from '@/lib/server'
import { tellFailure } from '@/lib/tell-failure'
import { gridNamed, shownColumns, sourceOf } from './bodies'
import type { Host, HostFeature, Row } from './host'
import type { ListResult } from './lists'
import { listName } from './record-names'

export interface ListExport {
  /** Has the server make a workbook of a list and opens its download. What only the page knows is exported by its grid. */
  doExportList(gridName: string): Promise<void>
}

export const listExport: HostFeature<ListExport> = (host) => ({
  async doExportList(gridName) {
    const grid = gridNamed(host, gridName)
    if (!grid) return toast.warning('数据不存在')
    const drawn = host.tbrefs[gridName]
    // A grid that isn't drawn has nothing to export from, so for such sources the call then ends
    // without a message.
    if (host.bodyitems[sourceOf(grid)]?.type !== 'datalist') return drawn?.doExport()
    if (drawn && isMadeHere(host, grid)) return drawn.doExport()
    // Goes to the server with the load, and in the framework edition into the download address
    // too, so both name the same columns.
    const columns = exportedFields(host, grid).join(',')
    const options = { export: '1', hidecols: columns }
    // `loadListData` reports through a callback; the promise keeps the busy sign up until that is
    // called.
    const loaded = await withBusy(
      '正在导出...',
      () => new Promise<ListResult>((resolve) => host.loadListData(gridName, options, resolve)),
    )
    if (!loaded?.bsuc) return
    const address = downloadAddress(grid, columns, loaded.data)
    if (address) await openLate(address, '导出完成，是否下载？', '下载')
    else tellFailure(new TransportError('garbled'))
  },
})

/** The server has no scripts, and knows nothing of the filters in a grid's headers. */
export const isMadeHere = (host: Host, grid: TableDescriptor): boolean =>
  !!host.tbrefs[grid.name]?.isFiltered || hasFormulas(host, grid)

/**
 * One computed column among the shown ones is enough.
 */
export const hasFormulas = (host: Host, grid: TableDescriptor): boolean =>
  shownColumns(host, grid).some((column) => columnKind(column).isComputed)

/** The fields that the grid shows, as its columns stand. */
export const exportedFields = (host: Host, grid: TableDescriptor): string[] =>
  shownColumns(host, grid).flatMap((column) => namedField(column) || [])

/** Empty when the reply names no file. */
function downloadAddress({ datasource, guid }: TableDescriptor, columns: string, reply: unknown): string {
  const { baseUrl, edition } = server()
  // This edition finds the file by list, grid and columns. The reply isn't read, so the address is
  // never empty here.
  if (edition === 'framework') {
    const list = `id=${addressPart(listName(datasource))}&listkey=${addressPart(guid)}`
    return `${baseUrl}sysplat/Download.aspx?type=list&pdf=0&${list}&cols=${encodeURIComponent(encode(columns))}${languageQuery()}`
  }
  const { fname, datename, guidname } = parseRecord<Row>(reply)
  // Only `guidname` decides; the caller turns the empty address into a failure message.
  if (!guidname) return ''
  const file = `filename=${addressPart(fname)}&date=${addressPart(datename)}&guid=${addressPart(guidname)}`
  return `${baseUrl}file/DownList?${file}${languageQuery()}`
}
