/*
 * Writes a sheet, then reads it back twice: with `readWorkbook` for names and values, and with
 * exceljs for widths, colours and fonts, which the first reading isn't asked for.
 */
import { expect, test } from 'vitest'
import { writeSheet, type SheetHead } from '@common/sheet'
import { readWorkbook } from '.'

async function written(head: SheetHead, rows: (string | number | undefined)[][]): Promise<File> {
  const pieces: Uint8Array<ArrayBuffer>[] = []
  const writer = writeSheet(head, (bytes) => pieces.push(new Uint8Array(bytes)))
  // Row and column count from 0 within the part, below the titles: after two title rows, '0,1' is
  // cell B3.
  writer.add({ rows, colours: new Map([['0,1', { text: 'f00', fill: '00ff00' }]]) })
  writer.finish()
  return new File(pieces, 'x.xlsx')
}

const head = {
  name: '数据',
  titles: [
    ['金额', '金额', ''],
    ['a', 'b', 'c'],
  ],
  merges: [{ from: 0, to: 1 }],
  widths: [70, 140, 80],
}

test('a written sheet reads as it was, with its merged cells, widths and colours', async () => {
  const odd = ' <a> & "b"\u0001\n=1+1 '
  const file = await written(head, [
    [odd, 1.01, undefined],
    ['', -2e-7, '中'],
    [NaN, 1 / 0],
  ])
  // Blank cells at a row's end are gone, but one before a value reads as undefined. The control
  // character is dropped, '=1+1' stays text, and numbers that aren't finite come back as words.
  expect((await readWorkbook(file))[0]).toMatchObject({
    name: '数据',
    rows: [
      ['金额', '金额'],
      ['a', 'b', 'c'],
      [' <a> & "b"\n=1+1 ', 1.01],
      [undefined, -2e-7, '中'],
      ['NaN', 'Infinity'],
    ],
  })
  const { Workbook } = (await import('exceljs')).default
  const [sheet] = (await new Workbook().xlsx.load(await file.arrayBuffer())).worksheets
  // Exceljs counts columns from 1, so this is the one of 140, written as 140 / 7 = 20.
  expect(sheet?.getColumn(2).width).toBe(20)
  expect(sheet?.getCell('B3')).toMatchObject({
    font: { color: { argb: 'FFFF0000' } },
    fill: { fgColor: { argb: 'FF00FF00' } },
  })
  expect(sheet?.getCell('A1').font.bold).toBe(true)
})
