// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ControlDescriptor, FormSettings, GridColumn } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { createDesigner } from './create-designer'
import { formDesigner } from './kind'
import { recordGaps } from './record-gaps'

/**
 * The 0 lies in `options.options`, one level below the `options.defaultValue` that `closedFields`
 * reads, so it doesn't count as a default: the case with a hidden cell still expects the column to
 * be stuck.
 */
const size: GridColumn = {
  ...{ field: 'size', label: '尺寸', coltype: '', edittype: 'number', editable: true, allownull: true },
  options: { options: { defaultValue: 0 } },
}
/**
 * The head has `bhead` '1', the lines have '-1'. Both tables need `given`, even an empty one,
 * because `closedFields` reports nothing as soon as one table lacks it. `required` on the lines
 * makes every case that gets as far as `lostBodies` show them, have them filled by a script or
 * contain a part, or else expect `noLines`.
 */
const loans: DataModelEntry = {
  modeltype: 'datamodel',
  modelcode: 'loan',
  list: [
    { bhead: '1', modelcode: 'loan', given: ['maker'], fields: [{ type: 'date', field: 'until' }] },
    { bhead: '-1', modelcode: 'tools', label: '工具', required: true, given: [], fields: [{ cols: [size] }] },
  ],
}
/**
 * The text is the function's name, so messages name these buttons as "add" or "save", not by their
 * names "a" and "s".
 */
const button = (name: string, btnfun: string) => ({ type: 'button', name, text: btnfun, btnfun })
const [add, save] = [button('a', 'add'), button('s', 'save')]
const lines = { type: 'table', name: 'lines', datasource: 'Tools', cols: [] as ControlDescriptor[] }
const input = (field: string, title: string, more: object = {}) => ({ type: 'text', field, title, ...more })
/**
 * With a formula and no `targetfield` this column fills itself and is never stuck. Its formula
 * only reads `size`, which must not pass for something that fills `size`.
 */
const area = { field: 'area', label: '面积', coltype: '', formula: '{size}*{size}', allownull: true }
/**
 * An input with these options is stuck unless its field is given by the model or something else in
 * the design fills it.
 */
const closed = { options: { required: true, disabled: true } }
const noLines = '单据必须有 工具，此窗体却没有，单据无法保存'
const isOfOtherKind = (title: string) => `${title} 与所绑定字段的类型不符，填写后单据可能无法保存`
const isStuck = (title: string) => `${title} 必填，却不能填写，也没有默认值，单据无法保存`

// Each row has a name, the controls, the expected text and the form's settings; without a text, no
// gap may be found. Lists without a visible "save" button can leave out `lines`, because
// `recordGaps` returns before it looks for lost bodies. That is why `[add]` alone expects one
// message and not two. For limits, min '100' and max 10 give 100 > 10, which is a gap. Two inputs
// for `who` with the same title leave one name in the set of `sharedFields`, which is none.
test.each<[string, ControlDescriptor[], string?, FormSettings?]>([
  ['a form', [add, save, lines, input('who', '借用人'), input('what', '用途')]],
  ['a form without the lines that its model demands', [add, save], noLines],
  ['one that only shows records', [{ ...add, clickevent: 'this.form.showDialog(order)' }]],
  ['one that has lost its button', [add], '窗体没有显示“保存”按钮，单据无法保存'],
  [
    'one whose button is hidden',
    [add, { ...save, visible: false, clickevent: 'await this.form.saveVoucher()' }],
    '窗体没有显示“保存”按钮，单据无法保存',
  ],
  [
    'one whose hidden button a script shows',
    [add, lines, { ...save, visible: false }],
    '',
    { watch: 'button.visible = true' },
  ],
  ['one that saves by a script', [{ ...button('g', 'giveup'), clickevent: 'this.form.saveVoucher()' }]],
  ['lines that a script brings', [save], '', { aftervoucherinit: 'this.data.tools = [{}]' }],
  ['lines of a part', [save, { type: 'portalpart' }]],
  ['a field that nobody can fill', [save, lines, input('who', '借用人', closed)], isStuck('借用人')],
  ['one that a new record has', [save, lines, input('maker', '制单人', closed)]],
  [
    'one that has a namesake in the lines',
    [save, { ...lines, cols: [{ ...size, field: 'who' }] }, input('who', '借用人', closed)],
    isStuck('借用人'),
  ],
  [
    'one that a reference fills',
    [save, lines, input('who', '借用人', closed), { type: 'refer', options: { retfield: 'what,who' } }],
  ],
  [
    'one that only its own reference fills',
    [
      save,
      lines,
      { ...input('who', '借用人'), type: 'refer', options: { ...closed.options, retfield: 'who,what' } },
    ],
    isStuck('借用人'),
  ],
  ['one that a script names', [save, lines, input('who', '借用人', closed)], '', { watch: 'data.who = 1' }],
  [
    'a cell that nobody can fill',
    [save, { ...lines, cols: [{ field: 'size', label: '尺寸', coltype: '' }] }],
    isStuck('尺寸'),
  ],
  [
    'a cell that nobody sees, with the default of its editor',
    [save, { ...lines, cols: [{ ...size, allownull: false, visible: false }] }],
    isStuck('尺寸'),
  ],
  [
    'a cell that nobody can fill, and that scripts and formulas read',
    [save, { ...lines, cols: [{ ...size, editable: false, allownull: false }, area] }],
    isStuck('尺寸'),
    { watch: "if (row.size == 2 || ['size'].includes(field)) data.sum = columnSum(data.tools, 'size')" },
  ],
  [
    'cells that a formula and a script fill',
    [
      save,
      {
        ...lines,
        cols: [
          { ...area, allownull: false },
          { ...size, editable: false, allownull: false },
        ],
      },
    ],
    '',
    { watch: 'row.size = 2' },
  ],
  ['a day in a text box', [save, lines, input('until', '用途')], isOfOtherKind('用途')],
  ['a day by its form', [save, lines, input('until', '归还日期', { regex: '^\\d+-\\d+-\\d+$' })]],
  [
    'a number in a text box of a line',
    [
      save,
      {
        ...lines,
        cols: [{ ...size, edittype: 'text' }],
      },
    ],
    isOfOtherKind('尺寸'),
  ],
  [
    'two columns for one field',
    [save, { ...lines, cols: [size, { ...size, label: '重量' }] }],
    '尺寸、重量 绑定同一字段，填写其中一个会覆盖其他',
  ],
  [
    'limits that were confused',
    [save, lines, { type: 'number', field: 'who', title: '重量', options: { min: '100', max: 10 } }],
    '重量 的最小值大于最大值，填写的数字都会变成同一个',
  ],
  [
    'a copy that still writes the first field',
    [save, lines, input('who', '借用人'), input('who', '用途')],
    '借用人、用途 绑定同一字段，填写其中一个会覆盖其他',
  ],
  ['a second place for a field', [save, lines, input('who', '借用人'), input('who', '借用人')]],
  [
    'a field under another title on phones',
    [save, lines, input('who', '借用人', { mobilehidden: true }), input('who', '谁')],
  ],
])('%s', (_what, list, expected = '', form = {}) => {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls = { form, list }
  designer.setDataList([loans])
  // Joining turns an empty list into '', the default expectation. As the whole text is compared, a
  // second, unexpected message fails the case as well.
  expect(recordGaps(designer).join()).toBe(expected)
})

test('buttons for records on a page that has none', () => {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = [save, { ...add, text: '开单', clickevent: 'await this.form.addVoucher()' }]
  // Before `setDataList` there is no `datasource`, and `recordGaps` stays silent rather than judge
  // a model that isn't there yet. The empty list that follows is an answer: no model, so both
  // buttons are named, in the order of the controls.
  expect(recordGaps(designer)).toEqual([])
  designer.setDataList([])
  expect(recordGaps(designer).join()).toContain('点击 save、开单 只会提示错误')
  // The script adds the record in another form's window, so this button doesn't count as entering
  // one here, although its `btnfun` is still "add".
  designer.controls.list = [{ ...add, clickevent: "this.form.getDialogForm('order').addVoucher()" }]
  expect(recordGaps(designer)).toEqual([])
})

test('a state without "save"', () => {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = [add, save, lines]
  designer.setDataList([loans])
  // In the row of button `a`, the '1' under `s` closes "save" once `a` is pressed. It is a gap
  // because `a` has the function "add" and `s` is the only button that saves; another one left
  // open would be enough to prevent it.
  designer.readStates([{ target: 'a', s: '1' }])()
  expect(recordGaps(designer)).toEqual(['按 add 后不能按“保存”，单据无法保存，请检查“按钮状态机”'])
})
