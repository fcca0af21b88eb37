import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { isOn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { withUnit } from '@/kit/design-values'
import { mediaAddress, type Storage } from '@/lib/files/addresses'
import type { Grid } from '../grid'
import { textOf } from '@/lib/format/text'

/** The file that a cell names: its stored name, or a picture written out as text. */
export interface CellFile {
  filename: string
  fileid: string
  extension: string
  /** What its picture is drawn from; empty for files of other kinds. */
  picture: string
}

export function storageOf(grid: Grid, column: GridColumn): Storage {
  const { atttype, route } = fieldOf(column).settings
  return { onFileServer: grid.parent?.storetype === 'ftp', atttype: textOf(atttype), route: textOf(route) }
}

const pictures = ['jpg', 'jpeg', 'png', 'gif', 'bmp', 'webp']

export function fileOf(grid: Grid, column: GridColumn, value: unknown): CellFile | undefined {
  if (isBlank(value)) return undefined
  const filename = textOf(value)
  if (isOn(fieldOf(column).settings.base64)) {
    const isPicture = /^data:image\//i.test(filename)
    return { filename, fileid: '', extension: '', picture: isPicture ? filename : '' }
  }
  const fileid = filename.split('.', 1)[0] ?? ''
  const extension = filename.includes('.') ? filename.slice(filename.lastIndexOf('.') + 1).toLowerCase() : ''
  const file = { filename, fileid }
  const picture = pictures.includes(extension) ? mediaAddress(file, storageOf(grid, column)) : ''
  return { ...file, extension, picture }
}

const icons: Record<string, string> = { xls: 'excel', xlsx: 'excel', doc: 'word', docx: 'word', pdf: 'pdf' }

/** For templates, which show every file as a picture. */
export const pictureOrIcon = ({ picture, extension }: CellFile): string =>
  picture || `img/${Object.hasOwn(icons, extension) ? icons[extension] : 'file'}.png`

const defaultSize = '150px'

export function sizeOf(column: GridColumn): { width: string; height: string } {
  const { imagewidth, imageheight } = fieldOf(column).settings
  const length = (size: unknown) => withUnit(textOf(size).trim()) || defaultSize
  return { width: length(imagewidth), height: length(imageheight) }
}

/** Cells of these columns show files, wherever the grid has columns that can be edited. */
export const isFileColumn = (column: GridColumn): boolean =>
  holdsData(column) && fieldOf(column).holds === 'file'
