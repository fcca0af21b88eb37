// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { entryCondition } from '@common/flow/condition-places'
import { conditionsOf, draftOf, faultOf, keepDraft, wordsOf } from './condition'
import { followersOf, withRights } from './field-rights'
import { groupsOf } from './model-fields'

/**
 * A field without a view belongs to the head and has an empty Tabtext; with a view it belongs to
 * the table 明细.
 */
const field = (FieldName: string, FieldTitle: string, ViewName = '') => ({
  ...{ FieldName, FieldTitle, ViewName },
  ...{ IsHead: ViewName ? '否' : '是', Tabtext: ViewName && '明细' },
})
/**
 * 'cmemo' is there twice on purpose, in the head and in the lines, with the same title.
 */
const fields = [field('itotal', '金额'), field('cmemo', '备注'), field('cmemo', '备注', 'lines')]
const row = (more: object) => ({ and: 'and', compare: ">'*'", field: 'itotal', value: 1, head: '1', ...more })

test('a condition is edited as a copy, and one of its forms is kept', () => {
  const line = { head: '0', table: 'lines', field: 'cmemo', value: 'x' }
  const node = { incondguide: 'guide', inguidetype: 'or', arrincond: [row({}), row(line)], incond: '' }
  // The word 或者 comes from `inguidetype`, as both rows say 'and'. The row with head '0' is worded
  // as a test on at least one line of its table.
  expect(wordsOf(node, entryCondition, groupsOf(fields))).toBe('金额 > 1；或者 明细至少一行：备注 > x')
  // Kept as text, because a reference would change along with the node. If the draft shared its
  // rows, the pop below would show up here.
  const before = JSON.stringify(node)
  const draft = draftOf(node, entryCondition)
  Object.assign(draft, { form: 'def', text: 'itotal > 5' })
  draft.rows.pop()
  expect(JSON.stringify(node)).toBe(before)
  keepDraft(node, entryCondition, draft)
  expect(node).toEqual({ incondguide: 'def', inguidetype: 'or', arrincond: [], incond: 'itotal > 5' })
})

// The chosen form wins if it has content. If it is empty, the other one is kept provided that it
// has some, and with both empty the result is 'def' with an empty text.
test.each([
  ['def', [row({})], '', 'guide'],
  ['guide', [], 'itotal > 5', 'def'],
  ['guide', [row({})], 'itotal > 5', 'guide'],
  ['def', [], '', 'def'],
])(
  'kept on the page of "%s", the lines %j beside the text %j are a condition by "%s"',
  (form, rows, text, kept) => {
    const node: Record<string, unknown> = {}
    keepDraft(node, entryCondition, { form, mode: 'and', rows, text })
    expect(node).toMatchObject({
      incondguide: kept,
      arrincond: kept === 'guide' ? rows : [],
      incond: kept === 'guide' ? '' : text,
    })
  },
)

test('a node tells which branch it is, and when it is passed over', () => {
  const data = { ifcond: 'itotal > 5', incondguide: 'guide', arrincond: [row({})] }
  const groups = groupsOf(fields)
  // The branch condition is taken from its text and the entry condition from its rows. An approval
  // with the same data doesn't mention `ifcond`.
  expect(conditionsOf({ prop: 'condition', data }, groups)).toEqual(['转入：itotal > 5', '入口：金额 > 1'])
  expect(conditionsOf({ prop: 'approval', data }, groups)).toEqual(['入口：金额 > 1'])
  expect(conditionsOf({ prop: 'end' }, groups)).toEqual([])
})

// In the first case the brackets would balance if counted together, but one opens on a head row
// and the other closes on a row of a table, so they don't match. The last case shows that an empty
// value is allowed.
test.each([
  ['左右括号不匹配', [row({ left: '(' }), row({ right: ')', head: '0', table: 'lines' })]],
  ['请选择条件的字段', [row({ field: undefined })]],
  [undefined, [row({ left: '(', value: '' }), row({ right: ')' })]],
])('lines are refused with %j', (fault, rows) => {
  const draft = { form: 'guide', mode: 'and', text: '', rows }
  expect(faultOf(draft)).toBe(fault)
  // The same rows pass once the form is 'def', since they are not what will be kept.
  expect(faultOf({ ...draft, form: 'def', text: 'itotal > 5' })).toBeUndefined()
})

test('a right stays with its field where others have the same name', () => {
  const stored = [{ ...field('cmemo', '备注', 'lines'), Hidden: '1' }]
  // Only the third field, the one in the lines, gets the stored right; the head field of the same
  // name stays visible.
  expect(withRights(fields, stored).map(({ Hidden }) => Hidden)).toEqual([false, false, true])
})

test('a changeable field names what follows from it, nearest first', () => {
  const quantity = { ...field('iquantity', '数量', 'lines'), Following: ['itotal', 'lines.cmemo'] }
  // 'lines.cmemo' is listed second but named first, because it is in the same table as the
  // quantity. The amount is in the head and is marked so.
  expect(followersOf(quantity, fields)).toBe('备注、金额（表头）')
})
