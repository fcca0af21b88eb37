/*
 * Covers both ways across the clipboard: plain text is split into rows of cells, and rows are
 * written out as plain text and as an HTML table. Reading cases use fixed texts, while writing
 * cases put rows on an in-memory clipboard and check what it then holds.
 */
import { expect, test } from 'vitest'
import { copiedBlock, copiedCells, putBlock } from './clipboard-block'

function copied(text: string, html = '') {
  return { getData: (type: string) => (type === 'text/html' ? html : text) } as DataTransfer
}

/**
 * An opening without content is enough here: it marks the text as coming from a sheet, while the
 * expected cells come from the plain text.
 */
const table = '<table><tr><td>'

// Undefined leaves the paste to the editor. A last line end closes its row and opens no other, so
// 'a\r\n\r\nb\r\n' gives three rows, not four.
test.each([
  ['a single value is the editor’s own', 'a b', table, false, undefined],
  ['a line end behind it changes nothing', 'a\r\n', table, false, undefined],
  ['a column keeps its blank rows', 'a\r\n\r\nb\r\n', '', false, [['a'], [''], ['b']]],
  [
    'blank cells keep their place',
    'a\t\tb\n\t\t\n',
    '',
    false,
    [
      ['a', '', 'b'],
      ['', '', ''],
    ],
  ],
  ['quoted cells hold tabs, line ends and quotes', '"a\t""1""\nx"\tb', '', false, [['a\t"1"\nx', 'b']]],
  ['a quote inside a cell is a character', '5" x\t"y\tz"', '', false, [['5" x', 'y\tz']]],
  ['an open quote is a character too', '"a\tb', '', false, [['"a', 'b']]],
  ['one cell with line ends is read, not pasted with its quotes', '"a\nb"\r\n', table, false, [['a\nb']]],
  ['a paragraph stays in a long text', 'a\nb', '', true, undefined],
  ['cells of a spreadsheet don’t', 'a\nb', table, true, [['a'], ['b']]],
])('%s', (_name, text, html, isLongText, expected) => {
  expect(copiedBlock(copied(text, html), isLongText)).toEqual(expected)
})

test('a single cell of a spreadsheet goes into another one without its line end', () => {
  expect(copiedCells(copied('a\r\n', table))).toEqual([['a']])
})

/**
 * Keeps texts by type, so one test can write and read back; a type never set answers with an empty
 * text, as in browsers.
 */
function board(): DataTransfer {
  const held = new Map<string, string>()
  const clipboard = {
    getData: (type: string) => held.get(type) ?? '',
    setData: (type: string, text: string) => void held.set(type, text),
  }
  return clipboard as DataTransfer
}

test.each([
  ['a plain value', [['a "b" <c>']]],
  ['an empty cell', [['']]],
  ['a text of two lines', [['a\n"b"']]],
  ['a quoted text', [['"a"']]],
  ['a column that ends blank', [['a'], [''], ['']]],
  [
    'rows with tabs and codes',
    [
      ['0012', 'a\tb', ''],
      ['', '1e5', '"'],
    ],
  ],
])('%s is read again as it was copied, and what was empty empties', (_name, lines) => {
  const clipboard = board()
  putBlock(clipboard, lines)
  // Empty cells are expected back as null, which sets them apart from texts.
  expect(copiedCells(clipboard)).toEqual(lines.map((line) => line.map((cell) => cell || null)))
})

test('a table for sheets and letters keeps lines within their cell, texts as they are, and numbers as they are shown', () => {
  const clipboard = board()
  // 42310 loses nothing as 42,310.00, so the table has the shown form; 12.35 would drop a digit of
  // 12.345, so the value goes instead.
  const numbers = [
    { value: 42310, shown: '42,310.00' },
    { value: 12.345, shown: '12.35' },
  ]
  putBlock(clipboard, [
    ['0012', ...numbers, 'a\n<b>', '=A', '3-5', '2026-10', '01-02-03', 'SEP-12', '+49', '-3.5', '2026-12-05'],
  ])
  const cells = clipboard.getData('text/html').match(/<td.*?<\/td>/g)
  // Sheets keep a cell in this format as typed, so 0012 keeps its zeros and 3-5 becomes no date.
  const asText = `<td style="mso-number-format:'\\@'">`
  expect(cells).toEqual([
    `${asText}0012</td>`,
    '<td align="right">42,310.00</td>',
    '<td align="right">12.345</td>',
    '<td>a<br style="mso-data-placement:same-cell">&lt;b></td>',
    `${asText}=A</td>`,
    `${asText}3-5</td>`,
    `${asText}2026-10</td>`,
    `${asText}01-02-03</td>`,
    `${asText}SEP-12</td>`,
    `${asText}+49</td>`,
    '<td>-3.5</td>',
    '<td>2026-12-05</td>',
  ])
  expect(clipboard.getData('text/plain')).toMatch(/^0012\t42310\t12.345\t/)
})

test('amounts that queries write as texts are numbers for sheets, all of them', () => {
  const clipboard = board()
  // One 85 is marked as text and the other is not, so the cell's own text can't decide it alone.
  putBlock(clipboard, [
    ['1,200.50', '85'],
    ['85', '0012'],
    ['-3,000.00', '1,200'],
  ])
  const marked = clipboard.getData('text/html').match(/<td style.*?<\/td>/g) ?? []
  expect(marked.map((cell) => cell.replace(/<.*?>/g, ''))).toEqual(['85', '0012'])
})
