/*
 * Puts random cell texts through two readers, the server's import check and the client's paste
 * path, and expects the same outcome from both. Each round picks one column, enters one to four
 * texts, asks the server as the signed-in user and then reads the same texts locally. A refused
 * text becomes undefined on either side, so the two must agree on refusals as well as on values.
 */
import './page'
import '@/lib/test-page'
import { rmSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { isDash } from '@common/blank'
import type { GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'
import { formOfColumn, readValue } from '@/lib/read-value'
import { cellForm } from '@/components/zolvatable/core/cell-form'
import { companyIn } from '../../server/setup/company-in'
import { startTestServer } from '../../server/testing'
import { cellColumns, makeCompany } from '../entries/company'
import { randomFrom } from '../entries/walker'

const folder = makeCompany()
const server = startTestServer({}, {}, companyIn(folder))
const bo = server.signIn('bo')
afterAll(async () => {
  await server.stop()
  rmSync(folder, { recursive: true })
})

const random = randomFrom(1)
const below = (most: number) => Math.floor(random() * most)
const pick = <One>(some: readonly One[]): One => some[below(some.length)] as One

const number = () =>
  pick([
    '#',
    '-#',
    '(#)',
    '¥#',
    '#元',
    '#%',
    '# kg',
    '1,#',
    '#.#',
    '#.##',
    '.#',
    '#万',
    '1 #',
    '00#',
    'x',
    '-',
    '',
  ])
const day = () =>
  pick([
    '20##-0#-1#',
    '20##/#/#',
    '20##年#月2#日',
    '20##011#',
    '1#/#/202#',
    '#月#日',
    '20##-1',
    '20##',
    '1#:##',
    'x',
    '—',
  ])

/** What sheets hold, by the columns of the grid; each "#" stands for a digit. */
const texts: Record<string, () => string> = {
  number,
  date: day,
  datetime: day,
  checkbox: () => pick(['1', '0', '是', '否', 'TRUE', 'false', '√', '×', 'x', '-', '']),
  select: () => pick(['1', '10,5', 'Acme, Inc.', 'day, short', ' 合格 ', 'ÜBERLAND', '10', '–', '']),
}

interface Checked {
  result: Record<string, unknown>[]
}

test('a sheet says the same, whether it is pasted into lines or imported with them', async () => {
  for (let round = 0; round < 300; round++) {
    const name = pick(Object.keys(texts))
    const { field, column } = cellColumns.find((one) => one.field.name === name) as (typeof cellColumns)[0]
    // Digits run from 1 to 9, so zeros come only from the templates: "20##-0#-1#" may become
    // "2047-03-15", with a month from 01 to 09.
    const entered = Array.from({ length: 1 + below(4) }, () =>
      (texts[name] as () => string)().replace(/#/g, () => String(1 + below(9))),
    )
    const rows = entered.map((text, at) => ({ link_id: `${at}`, 'cells.text': 'x', [`cells.${name}`]: text }))
    const asked = { vo: 'entry', formid: 'entry', data: JSON.stringify(rows) }
    const { result } = (await server.ask('uploadimportdatacheck', asked, bo)).json<Checked>()
    const imported = result.map((row) => (row.cerror_msg ? undefined : textOf(row[`cells.${name}`])))

    // The form is worked out from all entered texts together, so it has to exist before any single
    // one is read.
    const form = formOfColumn(cellForm(column as GridColumn, field.precision), entered)
    const pasted = entered.map((text) => {
      const { value, fault } = readValue(text, form)
      // A rounded number still counts as read, and a dash keeps its value whatever fault is
      // reported. Other faults match a row with cerror_msg.
      return fault && fault !== 'rounded' && !isDash(text) ? undefined : textOf(value)
    })
    expect(pasted, `${name}: ${JSON.stringify(entered)}`).toEqual(imported)
  }
})
