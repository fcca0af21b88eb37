// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import type { DataSetDefinition } from '@common/wire/data-set'
import { confirmRisk } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { Draft } from '../definitions/use-draft'
import DataCollection from './DataCollection.vue'
import type { Uses } from './uses'

vi.mock('@/lib/messages')
// The rest of the module stays real; only the call to the server is replaced, and each test gives
// it a small server of its own.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * The stub below fills both when it renders, so a test can use them only after that. Changing
 * `draft.record` stands for typing, and `press` for the save button.
 */
let draft: Draft<DataSetDefinition>
let press: (record: DataSetDefinition | undefined) => Promise<void>
vi.mock('./DataSetDialog.vue', () => ({
  default: (props: { draft: typeof draft; onSave: typeof press }) => {
    draft = props.draft
    press = props.onSave
    return h('i')
  },
}))

const followDataSet = vi.fn()

let leave: (() => void) | undefined
// `click` searches the whole document, so a page left mounted would offer its buttons to the next
// test.
afterEach(() => {
  leave?.()
  followDataSet.mockClear()
})

function open(
  uses: Omit<Uses, 'followDataSet'> = { controls: { form: {}, list: [] }, DataSource: [] },
): void {
  const design = { ...uses, followDataSet }
  const place = document.body.appendChild(document.createElement('div'))
  const app = createApp(DataCollection, { formid: 'f', design })
  app.mount(place)
  leave = () => (app.unmount(), place.remove())
}

/**
 * Matches the text of a button, or its title when it has no text, and takes the first in the
 * document. It waits because the list appears only after its data has been read.
 */
async function click(text: string): Promise<void> {
  const button = () =>
    [...document.querySelectorAll('button')].find((each) => (each.textContent.trim() || each.title) === text)
  await vi.waitFor(() => expect(button()).toBeDefined())
  button()?.click()
}

test('a new data set is stored once when the answer to its save got lost', async () => {
  const rows: DataSetDefinition[] = []
  // One entry is used up by each save, so the first answer alone is lost.
  const lost = [true, false, false]
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    if (name === 'sysrun_getdatacollection') return { bsuc: true, result: JSON.stringify(rows) }
    const sent = JSON.parse(String(params?.ds)) as DataSetDefinition
    const place = rows.findIndex(({ id }) => id === sent.id)
    // As a server would, this gives a record an id when it has none that is known. A page that
    // sent the first data set again without its id would therefore add a row.
    if (place < 0) rows.push({ ...sent, id: String(rows.length + 1) })
    else rows[place] = sent
    // The throw comes after the row was stored: the server has the record, while the page has not
    // been told so.
    if (lost.shift()) throw new TransportError('lost')
    return { bsuc: true }
  })
  open()

  const define = async (code: string) => {
    await click('添加')
    const settings = { ctype: 'userdef', csql: 'select 1' } as const
    Object.assign(draft.record ?? {}, { cdscode: code, ...settings })
  }
  await define('a')
  await press(draft.record)
  // The code changes between the two tries, so the repeated save can't be recognised by its code.
  // It has to end up in row 1, which then holds 'b'. A second row for it would make three in the
  // end.
  if (draft.record) draft.record.cdscode = 'b'
  await press(draft.record)
  await define('c')
  await press(draft.record)
  expect(rows.map(({ id, cdscode }) => [id, cdscode])).toEqual([
    ['1', 'b'],
    ['2', 'c'],
  ])
})

test("nobody replaces another designer's data set without a question", async () => {
  const stored = (csql: string) => ({ formid: 'f', id: '1', cdscode: 'a', ctype: 'userdef', csql })
  // This is the server's only row. Reads give its present content, and a save replaces it whole,
  // without any check of its own, so the question must come from the page.
  let row = stored('select 1')
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    if (name === 'sysrun_getdatacollection') return { bsuc: true, result: JSON.stringify([row]) }
    row = JSON.parse(String(params?.ds)) as typeof row
    return { bsuc: true }
  })
  open()
  const edit = async (csql: string) => {
    await click('编辑')
    if (draft.record) draft.record.csql = csql
  }

  await edit('select 2')
  await press(draft.record)
  expect([row.csql, vi.mocked(confirmRisk).mock.calls.length]).toEqual(['select 2', 0])

  await edit('select 3')
  // Changed behind the page's back while the editor is open on 'select 2'. The refused question
  // leaves 'select 9' in place; the same draft pressed again and confirmed stores 'select 3'.
  row = stored('select 9')
  vi.mocked(confirmRisk).mockResolvedValueOnce(false)
  await press(draft.record)
  expect(row.csql).toBe('select 9')
  vi.mocked(confirmRisk).mockResolvedValueOnce(true)
  await press(draft.record)
  expect(row.csql).toBe('select 3')
})

test('the design follows a new code, also when the answer to its save got lost', async () => {
  let row = { formid: 'f', id: '1', cdscode: 'a', ctype: 'userdef', csql: 'select 1' }
  // The first save is answered with the stamps of the design. For the second the missing entry
  // makes the call throw, after the row already has its new code.
  const answers = [{ bsuc: true, design: { before: '1', stamp: '2' } }, undefined]
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    if (name === 'sysrun_getdatacollection') return { bsuc: true, result: JSON.stringify([row]) }
    row = JSON.parse(String(params?.ds)) as typeof row
    const answer = answers.shift()
    if (!answer) throw new TransportError('lost')
    return answer
  })
  open()
  vi.mocked(confirmRisk).mockResolvedValue(true)
  // What both calls have in common; the codes differ, as the second renaming starts from the 'b'
  // that the first one left.
  const renaming = { ctype: 'userdef', others: [] }
  for (const code of ['b', 'c']) {
    await click('编辑')
    if (draft.record) draft.record.cdscode = code
    await press(draft.record)
    // The stub has no way to close itself, so the test does it before the next round opens the
    // editor again.
    draft.isOpen = false
  }
  await vi.waitFor(() => expect(followDataSet).toHaveBeenCalledTimes(2))
  // With an answer, the stamps are handed on as they came. Without one the renaming is still
  // passed on, with undefined in their place.
  expect(followDataSet.mock.calls).toEqual([
    [
      { ...renaming, from: 'a', to: 'b', codes: ['a'] },
      { before: '1', stamp: '2' },
    ],
    [{ ...renaming, from: 'b', to: 'c', codes: ['b'] }, undefined],
  ])
})

test('whoever deletes a data set reads which controls use it, and whoever renames it, which scripts do', async () => {
  const row = { formid: 'f', id: '1', cdscode: 'a', ctype: 'userdef', csql: 'select 1' }
  const asked: string[] = []
  vi.mocked(callOperation).mockImplementation(async (name) => {
    // Keeps the names of all operations called, so that the end of the test can show that no save
    // was among them.
    asked.push(name)
    return { bsuc: true, result: JSON.stringify([row, { ...row, id: '2', cdscode: 'b' }]) }
  })
  // Written 'A' where the code is 'a', and placed in a grid that is itself bound to 'b'. Lines is
  // expected in the message all the same, so letter case must not matter and a column is told by
  // its grid.
  const column = { field: 'x', options: { options: { datasource: 'A' } } }
  open({
    controls: {
      form: {},
      list: [
        { type: 'table', title: 'Grid', datasource: 'a' },
        {
          type: 'card',
          title: 'Card',
          cols: [{ type: 'select', name: 'choice', options: { datasource: 'a' } }],
        },
        { type: 'table', title: 'Lines', datasource: 'b', cols: [column] },
        { type: 'chart', title: 'Chart', options: { datasource: 'a' } },
        { type: 'button', title: 'Reload', clickevent: "this.loadUserDefData('a')" },
      ],
    },
    DataSource: ['a', 'b'].map((code) => ({
      ...{ type: 'userdef', sourcecode: code, dscode: code },
      ...{ title: code, cols: [] },
    })),
  })
  // Both data sets have such a button, and `click` takes the first. The expected text ends right
  // after Chart, so the button whose script loads 'a' is not among the controls listed.
  await click('删除')
  await vi.waitFor(() =>
    expect(document.querySelector('[role=alertdialog]')?.textContent).toContain(
      'Grid、choice、Lines、Chart。',
    ),
  )

  await click('编辑')
  if (draft.record) draft.record.cdscode = 'c'
  vi.mocked(confirmRisk).mockResolvedValueOnce(false)
  await press(draft.record)
  // The `s` flag lets the dot match line breaks between the script's button and the later words.
  // `lastCall` is read because earlier tests may have asked too.
  expect(vi.mocked(confirmRisk).mock.lastCall?.[0]).toMatch(/：Reload。.*菜单、链接、部件/s)
  expect(asked).not.toContain('sysrun_savedatacollection')
})
