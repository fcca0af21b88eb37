// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h } from 'vue'
import { expect, test, vi } from 'vitest'
import type { DataSetDefinition } from '@common/wire/data-set'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { Draft } from '../definitions/use-draft'
import DataCollection from './DataCollection.vue'

vi.mock('@/lib/messages', () => ({ msg: vi.fn(), error: vi.fn(), loading: () => ({ close() {} }) }))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

let draft: Draft<DataSetDefinition>
let press: (record: DataSetDefinition | undefined) => Promise<void>
vi.mock('./DataSetDialog.vue', () => ({
  default: (props: { draft: typeof draft; onSave: typeof press }) => {
    draft = props.draft
    press = props.onSave
    return h('i')
  },
}))

test('a new data set is stored once when the answer to its save got lost', async () => {
  const rows: DataSetDefinition[] = []
  const lost = [true, false, false]
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    if (name === 'sysrun_getdatacollection') return { bsuc: true, result: JSON.stringify(rows) }
    const sent = JSON.parse(String(params?.ds)) as DataSetDefinition
    const place = rows.findIndex(({ id }) => id === sent.id)
    if (place < 0) rows.push({ ...sent, id: String(rows.length + 1) })
    else rows[place] = sent
    if (lost.shift()) throw new TransportError('lost')
    return { bsuc: true }
  })
  const app = createApp(DataCollection, { formid: 'f' })
  app.mount(document.createElement('div'))

  const define = (code: string) => {
    const settings = { ctype: 'userdef', csql: 'select 1' } as const
    draft.edit({ formid: 'f', id: '', cdscode: code, ...settings })
  }
  define('a')
  await press(draft.record)
  if (draft.record) draft.record.cdscode = 'b'
  await press(draft.record)
  define('c')
  await press(draft.record)
  expect(rows.map(({ id, cdscode }) => [id, cdscode])).toEqual([
    ['1', 'b'],
    ['2', 'c'],
  ])
  app.unmount()
})
