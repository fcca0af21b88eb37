// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp, h, reactive } from 'vue'
import type { ListedField } from '@common/flow/map'
import type { RuleMeta, RuleParameter } from '@common/flow/rules'
import { callOperation } from '@/lib/request/operation'
import { createPanel } from '@/components/designer/panel/create-panel'
import RowEditor from '@/components/designer/panel/RowEditor.vue'
import type { Choice, PanelRow, Target } from '@/components/designer/panel/rows'
import { createRuleKind } from './rule-kind'

// Replaces only callOperation and keeps the other exports real. Vitest hoists this call above the
// imports, so the rule kind gets the mock as well.
vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

/**
 * The table name decides the rest: fields of '订单' belong to the head, those of other tables to the
 * body.
 */
const field = (cfieldname: string, ctabtext: string, cdbtype = '文本'): ListedField => ({
  cfieldname,
  cdescription: cfieldname,
  ctabtext,
  bhead: ctabtext === '订单' ? '是' : '否',
  cdbtype,
})

// One parameter goes through all the steps, so each expectation builds on what the change before
// it left behind.
test('offers a parameter the fields that fit its type, and drops one only when the user changes type or table', async () => {
  const fields = [
    field('name', '明细'),
    field('amount', '明细', '数字'),
    field('city', '地址'),
    field('code', '订单'),
  ]
  vi.mocked(callOperation).mockResolvedValue(fields)
  const kind = createRuleKind()
  const param: Target & RuleParameter = reactive({ paratype: 'max', tabtext: '明细', field: 'name' })
  const meta = { prop: 'vovalidate', id: 'n', data: { params: [param] } } satisfies RuleMeta
  const { panel } = createPanel(() => meta as unknown as Target)
  const list = kind.nodeRows(meta).find(({ path }) => path === 'data.params')?.editor
  // Two rows have the path 'paravalue', of which the map keeps the later one. The paths looked up
  // below occur once.
  const rows = new Map((list?.kind === 'list' ? list.list.inputs : [])?.map((row) => [row.path, row]))
  const offered = () => {
    const { editor } = rows.get('field') as PanelRow
    const choices =
      editor?.kind === 'select' && typeof editor.choices === 'function' ? editor.choices(param, panel) : []
    return (choices as Choice[]).map(([name]) => name)
  }
  // Does both halves of a user's choice: the edit itself, then the row's afterEdit, which sets
  // dbtype and drops a field that no longer fits.
  const change = (path: 'paratype' | 'tabtext', value: string) => {
    panel.edit(param, path, value)
    rows.get(path)?.afterEdit?.(param, panel)
  }

  // Until the fields are loaded nothing is offered, yet the stored field must survive.
  expect(offered()).toEqual([])
  expect(param.field).toBe('name')
  kind.loaded?.({ cvoucherno: 'order' })
  // The kind gives back no promise to wait for, hence the polling. 'amount' comes first because
  // the kind sorts by name.
  await vi.waitFor(() => expect(offered()).toEqual(['amount', 'name']))
  change('paratype', 'sum')
  // A sum takes numeric fields only, so the text field 'name' is dropped and 'amount' is left to
  // choose.
  expect([offered(), param.dbtype, param.field]).toEqual([['amount'], 'number', ''])
  panel.edit(param, 'field', 'amount')
  change('tabtext', '地址')
  expect(param.field).toBe('')
  change('paratype', 'head')
  expect([offered(), param.dbtype]).toEqual([['code'], 'string'])
})

// With a unique name the conclusion follows the renaming. In the second case two parameters are
// called 折扣, so it can't be told which one was meant and the conclusion stays. In the third the
// name passes through 总价, which the other parameter has, and the conclusion must still arrive at
// 折扣率.
test.each([
  [['折扣', '总价'], ['折扣率'], '折扣率'],
  [['折扣', '折扣'], ['折扣率'], '折扣'],
  [['折扣', '总价'], ['总价', '折扣率'], '折扣率'],
])('of the parameters %j the first is renamed to %j: what named it says %s', (names, typed, expected) => {
  const [first = {}, ...others] = names.map((paraname) => reactive<Target & RuleParameter>({ paraname }))
  const conclusion = { field: '折扣' }
  const data = { params: [first, ...others], rules: [{ validates: [conclusion] }] }
  const meta = { prop: 'vovalidate', id: 'n', data } satisfies RuleMeta
  const { panel } = createPanel(() => meta as unknown as Target)
  const list = createRuleKind()
    .nodeRows(meta)
    .find(({ path }) => path === 'data.params')?.editor
  const row = list?.kind === 'list' ? list.list.inputs?.[0] : undefined
  document.body.innerHTML = '<p></p>'
  const app = createApp(() => row && h(RowEditor, { id: 'name', row, target: first, panel }))
  app.mount('p')
  const input = document.querySelector('input') as HTMLInputElement
  // Both events are sent for each name, so the third case makes two finished changes in one
  // mounted editor.
  for (const name of typed) {
    input.value = name
    input.dispatchEvent(new InputEvent('input', { bubbles: true }))
    input.dispatchEvent(new Event('change', { bubbles: true }))
  }
  app.unmount()
  expect([first.paraname, conclusion.field]).toEqual(['折扣率', expected])
})
