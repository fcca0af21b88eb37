import type { GridColumn } from '../../../../common/design'
import { isOn } from '../../../../common/design'
import { pictureAddress, type Storage } from '../../../lib/files/addresses'
import type { Grid } from '../grid'
import { isEmpty, textOf } from '../core/settings'

/** The file that a cell names: its stored name, or a picture written out as text. */
export interface CellFile {
  filename: string
  fileid: string
  extension: string
  /** What its picture is drawn from; empty for files of other kinds. */
  picture: string
}

/** A column keeps the settings of its editor one level below its own options. */
export const settingsOf = ({ options }: GridColumn): Record<string, unknown> =>
  (options?.options ?? {}) as Record<string, unknown>

export function storageOf(grid: Grid, column: GridColumn): Storage {
  const { atttype, route } = settingsOf(column)
  return { onFileServer: grid.parent?.storetype === 'ftp', atttype: textOf(atttype), route: textOf(route) }
}

const pictures = ['jpg', 'jpeg', 'png', 'gif', 'bmp', 'webp']

export function fileOf(grid: Grid, column: GridColumn, value: unknown): CellFile | undefined {
  if (isEmpty(value)) return undefined
  const filename = textOf(value)
  if (isOn(settingsOf(column).base64)) {
    const isPicture = /^data:image\//i.test(filename)
    return { filename, fileid: '', extension: '', picture: isPicture ? filename : '' }
  }
  const fileid = filename.split('.', 1)[0] ?? ''
  const extension = filename.includes('.') ? filename.slice(filename.lastIndexOf('.') + 1).toLowerCase() : ''
  const file = { filename, fileid }
  const picture = pictures.includes(extension) ? pictureAddress(file, storageOf(grid, column)) : ''
  return { ...file, extension, picture }
}

const usualSize = '150px'

function length(value: unknown): string {
  const text = textOf(value).trim()
  if (!text) return usualSize
  return text.includes('px') ? text : `${text}px`
}

export function sizeOf(column: GridColumn): { width: string; height: string } {
  const { imagewidth, imageheight } = settingsOf(column)
  return { width: length(imagewidth), height: length(imageheight) }
}

/** Cells of these columns show files, wherever the grid has columns that can be edited. */
export const isFileColumn = ({ coltype, edittype }: GridColumn): boolean => !coltype && edittype === 'image'
