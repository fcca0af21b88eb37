/*
 * Builds the object that a card's template finds its names in: the members of the card, with those
 * of the row and its grid laid over them. Texts and styles are read from `item`, while files and
 * clicks go to the grid with `row`.
 */
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { fileOf, pictureOrIcon } from '../files/cell-file'
import type { Grid } from '../grid'

/** What templates on a card may speak of, beside their form and the script library. */
export function cardNames(grid: Grid, row: Row, item: Row, card: object): object {
  const file = (field: string) => {
    const column = grid.columnsByField[field]
    return column && fileOf(grid, column, row[field])
  }
  const cell = (field: string) => ({ row: item, column: { property: field }, rowIndex: 0, columnIndex: 0 })
  const button = (part: { name: string }) => grid.tmpbtnclick(row, part)
  return {
    ...card,
    cols: grid.config.cols,
    item,
    row,
    parent: grid.parent,
    // An empty text becomes a no-break space, so that its line on the card keeps its height.
    itemValue: (field: string) => textOf(grid.readableValue(item, field, item[field])) || '\u00a0',
    cellStyle: (field: string) => grid.cellstyle(cell(field)),
    rowStyle: () => grid.rowstyle({ row: item, rowIndex: 0 }),
    // Whatever item the template passes is ignored: the grid gets the `row` of this card.
    linkClick: (_item: unknown, part: Record<string, unknown>) => grid.linkClick(row, part),
    tmpbtnclick: button,
    tmpbtnclick1: button,
    getTagType: (_item: unknown, part: Parameters<Grid['getTagType']>[1]) => grid.getTagType(row, part),
    isimg: (field: string) => !!file(field)?.picture,
    imageurl(field: string) {
      const found = file(field)
      return found ? pictureOrIcon(found) : ''
    },
    doPreview(field: string) {
      const column = grid.columnsByField[field]
      return column && grid.openFile(row, column)
    },
  }
}
