// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ControlDescriptor, FormSettings } from '@common/design'
import { formRenderers } from '@/components/formitem/form-renderers'
import type { DataSource } from './data-source'
import { gapsIn } from './gaps'

/**
 * Scripts may ask for `gold` and `tone`, and also for the source itself: `data.Bell` passes
 * because codes are compared in lower case.
 */
const head: DataSource = {
  type: 'vohead',
  sourcecode: 'bell',
  dscode: 'bell',
  title: '钟',
  cols: [{ field: 'gold' }, { field: 'tone' }],
}
/**
 * An empty formula leaves the control without a script, for cases in which only the form's
 * settings carry one.
 */
const shown = (visibleformula: string) => ({ type: 'text', field: 'tone', title: '音高', visibleformula })
const writes = (owner: string) => `${owner} 的关联表达式或事件脚本用“=”作判断，会改写单据的数据，比较请写“==”`
const strange = (name: string) => `关联表达式、事件脚本或监听中的字段 ${name} 不存在，始终为空`

// Only an assignment of a literal to a member counts as a mistaken comparison, and only where its
// result decides something: `a = this.form.data.gold` passes, and so does `this.data.tone = 1` in
// the body of an `if`. A `return` inside a callback doesn't answer for the formula, since
// `nodesOf` stays out of nested functions.
test.each<[string, ControlDescriptor, string?, FormSettings?]>([
  ['a comparison', shown('return this.form.data.gold == "1"')],
  ['one that writes', shown('return this.form.data.gold = "1"'), writes('音高')],
  ['a name of its own', shown('let a; return (a = this.form.data.gold) && a.length')],
  [
    'an event that writes to ask',
    shown(''),
    writes('窗体'),
    { headChange: 'if (this.data.gold = 1) this.x()' },
  ],
  ['an event that writes', shown(''), '', { headChange: 'if (field == "gold") this.data.tone = 1' }],
  ['no answer', shown('this.form.data.gold == "1"'), '音高 的关联表达式没有 return，始终不会显示'],
  [
    'an answer of somebody else',
    shown('[1].some(() => { return 1 })'),
    '音高 的关联表达式没有 return，始终不会显示',
  ],
  ['a misspelt field', shown('return this.form.data.gild == 1'), strange('gild')],
  [
    'a field that a script brings',
    shown('return this.form.data.gild'),
    '',
    { aftervoucherinit: 'this.data.gild = 1' },
  ],
  ['a misspelt watch', shown(''), strange('gild'), { watchs: [{ field: 'data.gild', code: 'this.x()' }] }],
  ['rows and marks', shown('return this.form.data.Bell.length && this.form.data.keyid')],
])('%s', (_what, control, expected = '', form = {}) => {
  expect([...gapsIn({ form, list: [control] }, [head], formRenderers)].join()).toBe(expected)
})

// Windows need both `id` and `name`. The first script calls from inside an arrow function, which
// this check must search as well, unlike the one for `return`. A spread may bring the lacking
// setting, so nothing is reported there.
test.each([
  ["this.open = () => this.form.showDialog({ name: 'bells' })", true],
  ["this.form.openDrawer({ id: 'bells' })", true],
  ["this.form.showDialog({ id: 'a', name: 'bells' })", false],
  ["this.form.showDialog({ ...window, name: 'bells' })", false],
])('a script that opens a window: %s', (clickevent, isLost) => {
  const list = [{ type: 'button', text: '敲钟', name: 'ring', clickevent }]
  const told = [...gapsIn({ form: {}, list }, [head], formRenderers)].join()
  expect(told).toBe(isLost ? '敲钟 的事件脚本打开窗体时没有写 id 或 name，点击后不能打开' : '')
})

// The check wants `field` itself as a direct part of a comparison or call that also holds the
// measure "qty". In `field.split('$').pop() === 'qty'` the direct part is a call, so the script
// passes.
test.each([
  ["if (['qty', 'price'].includes(field)) this.form.addUp()", true],
  ["if (field === 'qty') this.form.addUp()", true],
  ["if (field.split('$').pop() === 'qty') this.form.addUp()", false],
  ["this.form.data.gold = this.form.columnSum('lines', 'qty')", false],
])('the script of a pivoted grid that is told of "1$qty": %s', (valuechanged, isIdle) => {
  const pivot = { type: 'table', title: '钟声', bpivot: 1, pivotcol: 'month', pivotcol1: 'qty', valuechanged }
  const told = (control: ControlDescriptor) =>
    [...gapsIn({ form: {}, list: [control] }, [head], formRenderers)].filter((gap) =>
      gap.startsWith('交叉表'),
    )
  expect(told(pivot)).toHaveLength(Number(isIdle))
  // The same script is right in a grid that isn't pivoted, where `field` has no value of a column
  // in front.
  expect(told({ ...pivot, bpivot: 0 })).toEqual([])
})

// '1' is stored, '镀金' is only the label, and '9' is neither. The last is reported only because the
// choices are closed and nothing in the design writes `gold`.
test.each([
  ['1', ''],
  ['镀金', '关联表达式或事件脚本要比较选择项目的值，镀金 是名称，比较永远不成立'],
  ['9', '关联表达式或事件脚本所比较的 9 不在选择项目中，选择后比较不会成立'],
])('a choice that is asked for as "%s"', (asked, expected) => {
  const options = { options: [{ value: '1', label: '镀金' }] }
  const list = [
    { type: 'select', field: 'gold', title: '金', options },
    shown(`return this.form.data.gold == "${asked}"`),
  ]
  expect([...gapsIn({ form: {}, list }, [head], formRenderers)].join()).toBe(expected)
})

// A bare name is reported only if it is `form`, `data`, a field or the value of a choice: `silver`
// is one, `copper` isn't and may be defined elsewhere. Names that the script declares or assigns,
// asks for with `typeof`, or uses inside functions are left alone.
test.each([
  ['return form.data.gold == "1"', 'form'],
  ['return gold == "1" || this.form.data.gold == silver', 'gold、silver'],
  ['return this.form.data.gold == copper', ''],
  ['const { gold, data: { tone } } = this.form.data; return gold == tone', ''],
  ['if (typeof form == "object") this.form.postAppMessage({ data: 1, call() { this.print(data) } })', ''],
  ['form = this.form; return form.data.gold == this.gold', ''],
])('names that nobody has defined: %s', (script, names) => {
  const options = { options: [{ value: 'silver', label: '银' }, { value: '1' }] }
  const list = [{ type: 'select', field: 'gold', title: '金', options }, shown(script)]
  const told = [...gapsIn({ form: {}, list }, [head], formRenderers)].filter((gap) =>
    gap.includes('没有定义'),
  )
  // Where no names are expected, `names &&` yields '' and so demands that there is no such
  // message.
  expect(told.join()).toBe(
    names &&
      `关联表达式或事件脚本中的 ${names} 没有定义，无法执行：字段前请写“this.form.data.”，选择项目的值请加引号`,
  )
})

test('columns that the lines lack', () => {
  const lines: DataSource = { ...head, type: 'vobody', sourcecode: 'tones', cols: [{ field: 'price' }] }
  // `price` is known from the source, `sum` and `extra` are written by the script, even if `extra`
  // is read first, so `amount` alone is left. The breaks put `row` at the start of lines: `textIn`
  // has to turn the escaped `\n` into a space, or its "n" would run into `row` and hide the name.
  const valuechanged = '//\nrow.sum = row.price * row.amount + row.extra\nrow.extra = 1'
  const grid = { type: 'table', datasource: 'Tones', cols: [], valuechanged }
  expect([...gapsIn({ form: {}, list: [grid] }, [head, lines], formRenderers)]).toEqual([strange('amount')])
})
