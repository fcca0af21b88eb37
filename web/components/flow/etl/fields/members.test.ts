// @vitest-environment happy-dom
import { reactive } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import type { FieldRecord } from '@common/etl/process'
import { fieldsOf, graphWith } from '@common/etl/testing'
import { callOperation } from '@/lib/request/operation'
import { createProcessPage } from '../../process/create-page'
import { etlKind } from '../kind'
import { nodeDraft } from '../node-draft'
import type { EtlPage } from '../page'
import { fieldDialogs } from './members'

// Only `callOperation` is replaced; the other exports of the module stay real.
vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

let page: EtlPage

/** A table, an aggregate and an output, of which one is open in the drawer. */
function open(id: string): EtlPage {
  // Kept outside the function too, so that the hook below can stop its scope before the next test.
  page = createProcessPage(etlKind, [nodeDraft, fieldDialogs])
  const nodes = {
    // They stand in the order of their numbers, not of the list.
    t: {
      name: 'tablein',
      fields: fieldsOf('total:number city').map((field, n) => ({ ...field, sortno: -n })),
    },
    s: { name: 'sum1', fields: [] as FieldRecord[] },
    o: { name: 'excelout', fields: [] as FieldRecord[] },
  }
  // The edges make a chain: the aggregate gets its fields from the table, and the output gets its
  // own from the aggregate.
  page.flow.graph = reactive(graphWith(nodes, 't>s', 's>o'))
  const meta = page.prodata.nodeList.find((node) => node.id === id)?.meta
  if (meta) page.nodeClick(meta)
  return page
}

// Before the first test there is no page yet, hence the `?.`.
beforeEach(() => page?.scope.stop())

it('takes back what the dialog has changed, and nothing that was typed beside it', async () => {
  const { nodeData: sum } = open('s')
  sum.alias = 'typed'
  page.openFieldDialog()
  expect(page.fieldsVisible).toBe(true)
  await page.toolbarclick('bt_refresh')
  // The table's two fields, total and city, have come into the draft; the node itself has none of
  // them yet.
  expect(page.draft.settings.fields).toHaveLength(2)
  page.fieldsVisible = false
  // Closing without saving drops the draft, but `alias` was set on the node itself and stays.
  expect(sum).toMatchObject({ alias: 'typed', fields: [] })
  expect(page.flow.isUnsaved).toBe(false)

  page.openFieldDialog()
  await page.toolbarclick('bt_refresh')
  page.saveFields()
  // No field is grouped or summed up yet, so saving is refused and the dialog stays open.
  expect(page.fieldsVisible).toBe(true)
  // The table lists total before city, but their numbers are 0 and -1, so city comes first here.
  const [city, total] = page.draft.settings.fields as [FieldRecord, FieldRecord]
  Object.assign(city, { bgroup: '1', sys_zolvaguid: 'x', sys_zolvaflag: '' })
  total.sumtype = 'sum'
  page.saveFields()
  expect(page.fieldsVisible).toBe(false)
  expect(sum.fields).toMatchObject([{ fieldname: 'city', bgroup: '1' }, { sumtype: 'sum' }])
  // The marks of the grid are no settings.
  expect(JSON.stringify(sum)).not.toContain('sys_zolva')
  expect(page.flow.isUnsaved).toBe(true)
})

it('edits the list of an output until it is confirmed', async () => {
  const { nodeData: output } = open('o')
  page.openFieldDialog()
  await page.toolbarclick('bt_addrow')
  page.fieldsVisible = false
  // The added row was in the draft alone and went with it.
  expect(output.fields).toEqual([])

  page.openFieldDialog()
  await page.toolbarclick('bt_addrow')
  await page.toolbarclick('bt_addrow')
  const [first, second] = page.draft.settings.fields as [FieldRecord, FieldRecord]
  Object.assign(second, { fieldtitle: '合计', width: 30 })
  // The second row of the selection isn't in the list; deleting must take away the first one and
  // nothing else.
  page.selectionChange([first as never, { fieldname: 'elsewhere' }])
  await page.toolbarclick('bt_delrow')
  page.saveFields()
  // The second of the two added rows had the number 20 and keeps it: removing the row before it
  // doesn't number the list again.
  expect(output.fields).toMatchObject([{ sortno: 20, fieldtitle: '合计' }])
})

// In both cases the reply finds another state than the one it was asked for: no dialog at all, or
// a new draft of the same node.
it.each(['left', 'opened again'])('drops columns that come after their dialog was %s', async (how) => {
  const { nodeData: table } = open('t')
  table.tablename = 'orders'
  page.openFieldDialog()
  // Holds the resolver of the pending call, so that the test decides when the reply comes. The
  // promise sets it at once, before the refresh is clicked.
  let answer: (reply: unknown) => void = () => undefined
  vi.mocked(callOperation).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const refreshed = page.toolbarclick('bt_refresh')
  page.fieldsVisible = false
  if (how === 'opened again') page.openFieldDialog()
  answer({ bsuc: true, result: [{ cfieldname: 'id', cdbtype: 'number' }] })
  await refreshed
  page.saveFields()
  // The late column id must not turn up; the table keeps the two fields that it had.
  expect(table.fields).toMatchObject([{ fieldname: 'total' }, { fieldname: 'city' }])
})
