/*
 * Shows the file of a cell: a picture goes to the image preview, and another file with an id is
 * opened by a module that is loaded on demand, whose answer becomes the shown video.
 */
import type { GridColumn } from '@common/design'
import { preViewImg } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { fileOf, storageOf } from '../files/cell-file'
import type { GridFeature } from '../grid'

export interface Files {
  /** The address of the video that is being played. */
  shownVideo: string
  /** Shows the file of a cell. */
  openFile(row: Row, column: GridColumn): Promise<void>
}

export const files: GridFeature<Files> = (grid) => ({
  shownVideo: '',
  async openFile(row, column) {
    const file = fileOf(grid, column, row[column.field ?? ''])
    if (!file) return
    if (file.picture) return preViewImg(0, [file.picture])
    if (!grid.parent || !file.fileid) return
    const { openFile } = await import('../files/open-file')
    const storage = { ...storageOf(grid, column), isAlwaysRouted: !grid.isPhoneList }
    // Without an answer the address of an earlier video is cleared.
    grid.shownVideo = openFile(grid.parent, file, storage) ?? ''
  },
})
