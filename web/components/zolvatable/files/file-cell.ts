import type { GridColumn } from '@common/design'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import type { Grid } from '../grid'
import type { MakeCell } from '../view/body'
import { element } from '../view/elements'
import { fileOf, sizeOf, type CellFile } from './cell-file'

/** What a file looks like in a cell: its picture, or a sheet with its kind. A click opens it. */
export function fileCell(grid: Grid, column: GridColumn): MakeCell {
  const { field = '' } = column
  return (cell) => {
    let shown: Row
    let last: unknown
    return (row) => {
      shown = row
      const value = row[field]
      if (value === last) return
      last = value
      const file = fileOf(grid, column, value)
      cell.replaceChildren(
        ...(file ? [fileButton(file, column, () => void grid.openFile(shown, column))] : []),
      )
    }
  }
}

function fileButton({ picture, extension }: CellFile, column: GridColumn, open: () => void): HTMLElement {
  const button = element('button', {
    type: 'button',
    className: 'file',
    ariaLabel: `${getLang(picture ? '查看图片' : '打开文件')} ${extension}`.trim(),
    onclick(event) {
      // Texts are read without entering their cell.
      if (extension === 'txt') event.stopPropagation()
      open()
    },
  })
  const kind = element('span', { className: `sheet ${extension}`, textContent: extension || '?' })
  if (!picture) {
    button.append(kind)
    return button
  }
  // Pictures come late, and must not push the rows below them.
  Object.assign(button.style, sizeOf(column))
  const image = element('img', { src: picture, alt: '', loading: 'lazy', decoding: 'async' })
  // It stays beside its kind, since it may load later.
  const show = (isThere: boolean) => {
    image.hidden = !isThere
    button.replaceChildren(...(isThere ? [] : [kind]), image)
  }
  image.onload = () => show(true)
  image.onerror = () => show(false)
  button.append(image)
  return button
}
