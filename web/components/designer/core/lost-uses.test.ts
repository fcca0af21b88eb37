// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { pageRenderers } from '@/components/portaldesign/show/page-renderers'
import { formDesigner as kind } from './kind'
import { lostUses } from './lost-uses'

/**
 * Compares a stored design with a changed one and checks the texts about what people lose by the
 * change. Both sides are built in the shape that is stored, with controls and button states, and
 * the changed side also gets data sets and the kind of designer. With an empty list of data sets,
 * the checks of required and filled fields are skipped, so most cases see just lost offers and
 * narrower inputs.
 */
const designOf = (...list: ControlDescriptor[]) => ({ controls: { form: {}, list }, btnstatus: [] })

// Inputs are paired by the path of their field. The phone number loses its limit of 20 and so
// takes more, and "new" has no earlier input to compare with; neither is told. The note goes from
// no limit to 1, the share from 0 up to 0.5 at least, and the date to whole years.
test('inputs that take less than before, or more at once', () => {
  const phone = { type: 'text', field: 'phone', title: '电话', textlength: 20 }
  const note = { type: 'text', field: 'note', title: '备注' }
  const share = { type: 'number', field: 'share', title: '折扣率', options: { min: '0', max: '' } }
  const day = { type: 'date', field: 'day', title: '交货日期', options: {} }
  const payment = { type: 'select', field: 'payment', title: '付款方式', options: {} }
  const count = { field: 'count', label: '数量', coltype: '', edittype: 'number', editable: true }
  const lines = (max?: number) => ({
    ...{ type: 'table', datasource: 'lines' },
    cols: [{ ...count, options: { options: { max } } }],
  })
  const now = designOf(
    { ...phone, textlength: '' },
    { ...note, textlength: 1 },
    { ...share, options: { min: 0.5, max: 1 } },
    lines(1),
    { ...note, field: 'new', textlength: 1 },
    { ...payment, options: { multiple: true } },
    { ...day, options: { datetype: 'year' } },
  )
  expect(
    lostUses(designOf(phone, note, share, lines(), payment, day), { ...now, datasource: [], kind }),
  ).toEqual([
    '备注、折扣率、数量、交货日期 现在接受的内容比原来少，请检查“输入长度”、“最大值”、“最小值”和“显示类型”',
    '付款方式 现在可以选择多项，会一起保存：审批条件、业务规则和查询须能识别',
  ])
})

// The second "add" still shows on phones and makes up for the hidden one. "edit" is told once,
// because its offer on phones goes with the button. "custom" stands for no known function, so it
// has no offer on phones to lose.
test('a button that phones no longer show', () => {
  const button = (btnfun: string, more: object = {}) => ({ type: 'button', text: btnfun, btnfun, ...more })
  const group = (...cols: ControlDescriptor[]) => ({ type: 'btngroup', cols })
  const before = designOf(group(button('save'), button('add'), button('edit'), button('custom')))
  const off = { mobilehidden: true }
  const now = designOf(
    group(button('save', off), button('add', off), button('custom', off)),
    group(button('add')),
  )
  expect(lostUses(before, { ...now, datasource: [], kind })).toEqual([
    'save（移动端）、edit 已删除、隐藏、锁定或改作他用，用户不能再使用或填写',
  ])
})

// One table is enough to turn on the check of required fields. The customer is told there and left
// out of the text about lost inputs. Its reference returns its own field too, which doesn't count
// as filled by itself, and "city" isn't told because the hidden reference still names it.
test('a reference that is hidden was not filled by itself', () => {
  const customer = {
    ...{ type: 'refer', field: 'customer', title: '客户' },
    options: { required: true, retfield: 'customer,city' },
  }
  const before = designOf(customer, { type: 'text', field: 'city' })
  const now = designOf({ ...customer, visible: false }, { type: 'text', field: 'city' })
  const datasource: DataModelEntry[] = [{ modeltype: 'datamodel', modelcode: 'm', list: [{ fields: [] }] }]
  expect(lostUses(before, { ...now, datasource, kind })).toEqual([
    '客户 原为必填，现已删除或隐藏，新单据会缺少这些内容',
  ])
})

// The first entry gets another label but keeps its page "#/0", and one matching sign is enough to
// keep it. Nothing leads to "#/2" or bears its label any more.
test('an entry of a menu that is removed, and a chart that is hidden', () => {
  const menu = (...labels: string[]) => ({
    type: 'zolvaboxmenu',
    options: { options: labels.map((label, place) => ({ label, page: `#/${String(place)}` })) },
  })
  const chart = { type: 'chart-pie', title: '商品类别', options: { datasource: 'kinds', yfield: 'sum' } }
  const before = designOf(menu('开单', '客户', '商品'), chart)
  const now = designOf(menu('录入', '客户'), { ...chart, visible: false })
  expect(lostUses(before, { ...now, datasource: [], kind: { ...kind, renderers: pageRenderers } })).toEqual([
    '商品、商品类别 已删除、隐藏、锁定或改作他用，用户不能再使用或填写',
  ])
})

test('the column of boxes by which lines are selected', () => {
  const lines = (...cols: ControlDescriptor[]) => ({
    type: 'table',
    name: 'l',
    title: '明细',
    datasource: 'lines',
    cols,
  })
  const [boxes, text] = [
    { coltype: 'selection', visible: true },
    { field: 'memo', visible: true },
  ]
  const told = lostUses(designOf(lines(boxes, text)), { ...designOf(lines(text)), datasource: [], kind })
  expect(told).toEqual(['明细.选择列 已删除、隐藏、锁定或改作他用，用户不能再使用或填写'])
})

// The state "1" in the row for "save" means that the button can't be pressed where forms begin. If
// that was so before, nothing is lost.
test('a form on which nobody can begin a record', () => {
  const add = { type: 'button', name: 'a', text: '新增', btnfun: 'add' }
  const stateOf = (a: string) => ({ ...designOf(add), btnstatus: [{ target: 's', targetfun: 'save', a }] })
  const told = (before: string, now: string) =>
    lostUses(stateOf(before), { ...stateOf(now), datasource: [], kind })
  expect(told('0', '1')).toEqual(['新增 已删除、隐藏、锁定或改作他用，用户不能再使用或填写'])
  expect(told('1', '1')).toEqual([])
})
