/*
 * Builds small .xlsx archives in memory and checks what readWorkbook makes of them. The helper
 * zips the given row markup into the second sheet, beside a hidden first one, a style table and
 * shared texts, so a test supplies only the cells it is about. A cell's t attribute tells its kind
 * of value, and s picks a format by position in cellXfs.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readWorkbook } from './read-workbook'

/**
 * The host in the type is arbitrary, as the reader compares only what follows the last slash.
 */
const relation = (id: string, type: string, target: string) =>
  `<Relationship Id="${id}" Type="http://x/${type}" Target="${target}"/>`

function workbook(rows: string, { texts = '', after = '' } = {}): Uint8Array {
  // The cellXfs order is what s counts from 0, so s="3" is format 164 and s="11" is 169. The xf in
  // cellStyleXfs must stay uncounted, or each index would shift by one. Targets come both from the
  // archive's root and relative to xl.
  const parts = {
    'xl/workbook.xml':
      '<workbook><sheets><sheet name="选项" state="hidden" r:id="r0"/><sheet name="数据" r:id="r1"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels': `<Relationships>${relation('r0', 'worksheet', 'worksheets/sheet0.xml')}${relation('r1', 'worksheet', 'worksheets/sheet1.xml')}
      ${relation('r2', 'styles', '/xl/styles.xml')}${relation('r3', 'sharedStrings', 'texts.xml')}</Relationships>`,
    'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="&quot;day &quot;0.00;[Red]-0"/>
      <numFmt numFmtId="165" formatCode="[$-804]h:mm"/>
      <numFmt numFmtId="166" formatCode="00000"/><numFmt numFmtId="167" formatCode="[h]:mm;@"/><numFmt numFmtId="168" formatCode="yyyy/mm;@"/><numFmt numFmtId="169" formatCode="0.00_ "/></numFmts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs>
      <cellXfs>${[0, 14, 31, 164, 165, 166, 167, 10, 27, 17, 168, 169].map((id) => `<xf numFmtId="${id}"/>`).join('')}</cellXfs></styleSheet>`,
    'xl/texts.xml': `<sst>${texts}</sst>`,
    'xl/worksheets/sheet1.xml': `<x:worksheet><x:sheetData>${rows}</x:sheetData>${after}</x:worksheet>`,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, part]) => [name, strToU8(part)])))
}

/**
 * The Z pins the time to UTC, so expected dates don't depend on the machine's time zone.
 */
const day = (text: string) => new Date(`${text}Z`)

// Day 46388 is 1 January 2027, so a month format gives a text, while 46402 is the 15th and stays a
// date. 1.1041666666666667 days are 26.5 hours, hence "26:30".
test.each([
  ['a formula that gives 0', '<c><f>1-1</f><v>0</v></c>', 0],
  ['a formula that gives no', '<c t="b"><f>1=2</f><v>0</v></c>', false],
  ['a formula that gives a text', '<c t="str"><f>A1</f><v>5</v></c>', '5'],
  ['a failed formula', '<c t="e"><f>1/0</f><v>#DIV/0!</v></c>', '#DIV/0!'],
  ['a formula that gives an empty text', '<c t="str"><f>""</f><v></v></c>', undefined],
  ['a formula without a result', '<c><f>80*0.9</f></c>', '#RESULT?'],
  ['a formula with an empty result', '<c><f>80*0.9</f><v/></c>', '#RESULT?'],
  ['a date', '<c s="1"><v>46147</v></c>', day('2026-05-05T00:00')],
  ['a date in the Chinese long form', '<c s="2"><v>46147</v></c>', day('2026-05-05T00:00')],
  ['a month', '<c s="8"><v>46388</v></c>', '2027年1月'],
  ['a month by its English name', '<c s="9"><v>46388</v></c>', '2027-01'],
  ['a month in figures', '<c s="10"><v>46388</v></c>', '2027/01'],
  ['a day of which only the month shows', '<c s="8"><v>46402</v></c>', day('2027-01-15T00:00')],
  ['a date that was looked up in an empty cell', '<c s="1"><f>Z9</f><v>0</v></c>', undefined],
  ['midnight', '<c s="4"><v>0</v></c>', day('1899-12-30T00:00')],
  ['a number with words in its format', '<c s="3"><v>46147</v></c>', 46147],
  ['a code with its zeros', '<c s="5"><v>123</v></c>', '00123'],
  ['a number that needs no zeros', '<c s="5"><v>12345</v></c>', 12345],
  ['a code that ends in a zero', '<c s="11"><v>2221.1</v></c>', '2221.10'],
  ['a number with more decimals than it shows', '<c s="11"><v>2.101</v></c>', 2.101],
  ['more hours than a day has', '<c s="6"><v>1.1041666666666667</v></c>', '26:30'],
  ['a share', '<c s="7"><v>0.07</v></c>', '7%'],
  ['nothing but blanks', '<c t="inlineStr"><is><t> </t></is></c>', undefined],
  ['a name with the way it is spoken', '<c t="s"><v>0</v></c>', '山田'],
  ['lines of a text', '<c t="s"><v>1</v></c>', '1\n2'],
  [
    'a text that looks like markup',
    '<c t="inlineStr"><is><t>&lt;b>&amp;amp;_x005F_x0041_</t></is></c>',
    '<b>&amp;_x0041_',
  ],
])('%s is read as it is shown', (_what, cell, expected) => {
  // Text 0 joins two styled pieces and skips the rPh reading. In text 1, _x000D_ decodes to a
  // carriage return, which merges with the line feed after it.
  const texts = `<si><r><t>山</t></r><r><t>田</t></r><rPh sb="0" eb="2"><t>ヤマダ</t></rPh></si><si><t>1_x000D_\n2</t></si>`
  const [sheet] = readWorkbook(workbook(`<row>${cell}<c><v>1</v></c></row>`, { texts }))
  // The trailing 1 shows that an empty first cell still keeps its column.
  expect(sheet?.rows).toEqual([[expected, 1]])
})

test('the first sheet is the first one that is shown', () => {
  // The hidden sheet has no part in the archive, so it must be passed over before the first is
  // taken.
  const [sheet] = readWorkbook(workbook('<row><c><v>1</v></c></row>'), { isFirstOnly: true })
  expect(sheet).toMatchObject({ name: '数据', rows: [[1]] })
})

test('merged areas fill the rows that hold more than them', () => {
  const rows = `<row r="2"><c r="A2"><v>1</v></c><c r="C2"><v>5</v></c></row><row r="3"><c r="C3"><v>6</v></c></row>
    <row r="4"><c r="A4"/></row><row r="5"><c r="C5"><v>7</v></c></row>`
  // The area runs to the sheet's last row, but filling stops at the last row read. Row 4 has only
  // an empty cell, so it stays empty.
  const after = '<mergeCells><mergeCell ref="A2:B1048576"/></mergeCells>'
  expect(readWorkbook(workbook(rows, { after }))[0]?.rows).toEqual([[], [1, 1, 5], [1, 1, 6], [], [1, 1, 7]])
})
