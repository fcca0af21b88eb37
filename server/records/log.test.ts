/*
 * Writes edits and views of one record on chosen days and reads the log back as "person kind"
 * lines, the latest first.
 */
import { expect, it } from 'vitest'
import { newFolder } from '../setup/company-testing'
import { newestLines, noteAction, noteView, shownLog } from './log'

it('keeps the changes of a record in sight, however often people look at it', async () => {
  const { write, restart } = newFolder()
  write({
    'company/people.json': [
      { code: 'ana', name: 'Ana' },
      { code: 'ben', name: 'Ben' },
    ],
  })
  const db = await restart()
  const noon = (day: number) => new Date(2027, 0, day, 12)
  const change = (person: string, day: number) =>
    noteAction(db, { model: 'thing', key: 'T1', kind: 'edit', text: '修改', person, now: noon(day) })
  const lookInTurn = (day: number) => {
    for (const person of ['ana', 'ben', 'ana', 'ben']) noteView(db, 'thing', 'T1', person, noon(day))
  }
  const read = () =>
    newestLines(db, 'record_log', 'T1').map(({ copercode, ctype }) => [copercode, ctype].join(' '))

  change('ana', 1)
  // Ana's own edit counts as her look of the day, and Ben's second look finds his first, so four
  // calls write one line.
  lookInTurn(1)
  expect(read()).toEqual(['ben view', 'ana edit'])
  change('ben', 1)
  lookInTurn(1)
  lookInTurn(2)
  expect(read().slice(0, -2)).toEqual(['ben view', 'ana view', 'ana view', 'ben edit'])

  // This brings the log to 2000 lines, two of them edits. The query takes the edits first and
  // fills up with 998 views; the closing remark has neither person nor kind and reads as " ".
  for (let day = 3; day < shownLog.most; day++) lookInTurn(day)
  const lines = read()
  expect(lines).toHaveLength(shownLog.most + 1)
  expect(lines.slice(-3)).toEqual(['ben edit', 'ana edit', ' '])
})
