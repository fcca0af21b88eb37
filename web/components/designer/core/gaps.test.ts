// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { firstChoice, type ControlDescriptor } from '@common/design'
import { formRenderers } from '@/components/formitem/form-renderers'
import { pageRenderers } from '@/components/portaldesign/show/page-renderers'
import type { DataSource } from './data-source'
import { gapsIn } from './gaps'

/**
 * Grids bind to this set as `Lines`, in other case than its `sourcecode`, and are matched all the
 * same: a formula may use `{count}` although the grid has no such column, while `{amount}` is
 * reported.
 */
const lines: DataSource = {
  ...{ type: 'vobody', sourcecode: 'lines', dscode: 'order', title: '' },
  cols: ['price', 'count', 'sum'].map((field) => ({ field })),
}
/**
 * Field and title differ, so that cases can tell `{price}`, which names the field, from `数据列.单价`,
 * which names the column by its title.
 */
const price = { field: 'price', label: '单价', coltype: '' }
const sum = (formula: string) => ({ field: 'sum', label: '金额', coltype: '', formula })
/**
 * A column without a field, whose content comes from a script. The script has to return its
 * result: `数据列.单价 + 1` alone is reported as always empty.
 */
const shown = (displayFormula: string) => ({ label: '说明', coltype: 'formula', displayFormula })
/**
 * The name matters as well as the data set: `search('grid')` finds its list by it.
 */
const grid = (...cols: ControlDescriptor[]) => ({ type: 'table', name: 'grid', datasource: 'Lines', cols })
const search = (gridconfig: string) => ({ type: 'searchbutton', title: '查询', gridconfig })
/**
 * Makes one option for each value, and gives them all the same label. The cases therefore differ
 * in values alone, and `普通` can serve as a default that matches a label but no value.
 */
const choice = (title: string, ...values: string[]) => ({
  ...{ type: 'select', title, field: 'a' },
  options: { options: values.map((value) => ({ label: '普通', value })) },
})
/**
 * Takes the items as they are, so that a case can leave out the code, repeat one or nest further
 * options.
 */
const menu = (title: string, clickevent: string, ...items: object[]) => ({
  ...{ type: 'menu', title, clickevent },
  options: { options: items },
})
/**
 * `linkpara` is the text of an object that is worked out for a row. `{ key: row.keyid }` can be
 * read; `row.keyid}` and `{key` lack a brace.
 */
const link = (linkpara: string) => ({
  coltype: 'link',
  label: '单号',
  islink: 1,
  linkformid: 'order',
  linkpara,
})
const brokenLink = '单号 的“单据联查”的参数无法执行，点击后不能打开'
/**
 * Two lists, separated by commas, that belong together by position: `a,b` with `price,count` makes
 * two pairs, while `a,b` with `a` leaves one field without a partner.
 */
const pairs = (referfield: string, retfield: string) => ({ referfield, retfield, referformid: 'f' })
/**
 * Several columns with the same trouble share one message, their labels joined by `、`, as in
 * `甲、金额`.
 */
const broken = (column: string) => `表格列 ${column} 的公式无法计算，请检查括号、引号和字段名`

// Each case gives the controls of a form and the full list of what is reported, so an empty list
// means that nothing may be said. Faulty controls mostly stand beside sound ones that look alike,
// and the message must name the faulty ones only. Of the options with values `1`, empty and `2`,
// the empty one is a fault in an input, but a filter may have it, and options with `bremote` are
// not held to it. Where the expected texts are several, their order counts too.
test.each<[string, ControlDescriptor[], string[]]>([
  [
    'inputs',
    [
      { type: 'text', title: '备注' },
      { type: 'text', field: 'a' },
    ],
    ['控件[备注]未绑定数据源字段'],
  ],
  [
    'an input that was dropped among buttons',
    [
      {
        type: 'btngroup',
        cols: [
          { type: 'button', btnfun: 'save' },
          { type: 'refer', field: 'a', title: '客户' },
        ],
      },
    ],
    ['按钮组只显示按钮，用户看不到其中的 客户，请移到别处'],
  ],
  ['what an input of a grid is', [grid({ type: 'text', label: '按钮', coltype: 'link' })], []],
  ['a formula', [grid(price, sum('({price}||0)*{count}'))], []],
  ['a broken formula', [grid(sum('({price}*{count}'))], [broken('金额')]],
  [
    'formulas without braces around a field',
    [
      grid(price, { ...sum('单价*2'), label: '甲' }, sum('{count}*price'), {
        ...sum('{price}.toFixed(1)'),
        label: '丙',
      }),
    ],
    [broken('甲、金额')],
  ],
  ['a formula of a field that is gone', [grid(sum('{price}*{amount}'))], [broken('金额')]],
  ['a column by its title', [grid(price, shown('return 数据列.单价 + 1'))], []],
  ['a column that has another title now', [grid(price, shown('return 数据列.价格 + 1'))], [broken('说明')]],
  [
    'a formula without a result',
    [grid(price, shown('数据列.单价 + 1'))],
    ['表格列 说明 的公式没有 return，始终为空'],
  ],
  ['a link to a record', [grid(link('{ key: row.keyid }'))], []],
  ['a link that cannot be read', [grid(link('row.keyid}'))], [brokenLink]],
  ['a column that was one', [grid({ ...link('row.keyid}'), coltype: '' })], []],
  [
    'one in a column of several',
    [grid({ label: '操作', coltype: 'custom', options: { custom: [link('{key')] } })],
    [brokenLink],
  ],
  ['a list', [grid(), search('grid')], []],
  ['a list that is gone', [search('grid')], ['查询 关联的列表或显示容器不存在']],
  [
    'scripts that cannot be read',
    [
      { type: 'text', field: 'a', title: '备注', visibleformula: "return this.form.data.a=='1" },
      { type: 'text', field: 'b', title: '城市', visibleformula: 'return await 1' },
      { type: 'text', field: 'c', title: '电话', visibleformula: 'return row.c', labelclickevent: 'await 1' },
      grid({ label: '单价', visibleformula: 'return (' }),
    ],
    ['备注、城市、单价 的关联表达式或事件脚本无法执行，请检查括号和引号'],
  ],
  [
    'buttons whose script does what another function says',
    ['edit', 'unvery', 'custom'].map((btnfun) => ({
      ...{ type: 'button', text: btnfun, btnfun, clickevent: 'this.form.editVoucher()' },
    })),
    ['按钮 unvery 的“点击事件”与“功能类型”不符，请改正其中一项，或清空“点击事件”'],
  ],
  [
    'choices that cannot be chosen',
    [
      choice('急用', '1', '', '2'),
      choice('同值', '1', '1'),
      choice('正常', '1', '2'),
      { ...choice('全部', '', '1'), isfilter: true },
      { ...choice('数据集', '', ''), options: { options: [{}, {}], bremote: '1' } },
      { type: 'switch', field: 'a', title: '加急', options: { trueval: '1', falseval: '1' } },
    ],
    ['急用、同值、加急 的选项没有值，或与其他选项的值相同，选中后不能正确保存'],
  ],
  [
    'defaults that are no choices',
    ['一般', '普通', '1', firstChoice, '@@depname'].map((defaultValue) => {
      const { options, ...select } = choice(defaultValue, '1')
      return { ...select, options: { ...options, defaultValue } }
    }),
    ['一般 的默认值不是可选的项目，不起作用'],
  ],
  [
    'a drop-down column without choices',
    [
      grid(
        { ...price, label: '空', edittype: 'select', editable: true, enumarr: [{ code: '1', name: '是' }] },
        {
          ...price,
          label: '自填',
          edittype: 'select',
          editable: true,
          options: { options: { bcreate: '1' } },
        },
      ),
    ],
    ['空 没有可选的项目，无法填写（“枚举显示”只用于显示）'],
  ],
  [
    'a transfer, whose choices always come from a data set',
    ['', 'cities'].map((datasource) => ({ type: 'transfer', title: '地区', field: 'a', datasource })),
    ['地区: 数据源未设置'],
  ],
  [
    'days with which no record can be saved',
    ['明天', '2026-05-04', '@@date', '@@year-12-31', '2026', ''].map((defaultValue) => ({
      ...{ type: 'date', field: 'a', title: defaultValue },
      options: { defaultValue },
    })),
    ['明天 的默认值不是有效的日期，新单据须先更正才能保存'],
  ],
  [
    'scripts that wait for items that have other names',
    [
      menu('菜单', "if (item.code == 'a') this.x(); else if ('b' && item.title === '乙') this.y()", {
        code: 'a',
      }),
      menu(
        '导航',
        `switch (item.code) { case 'c': case 'a': switch (this.data.state) { case 'open': this.x() } }
        // if (item.code == 'former') this.x()`,
        { code: 'a' },
      ),
      {
        type: 'dropdownbtn',
        title: '更多',
        btns: [{ cmd: 'copy' }],
        clickevent1: "if (item == 'void') this.x(this.data.lines.some((item) => item == 'red'))",
      },
    ],
    ['点击事件所判断的 菜单.乙、导航.c、更多.void 不是其中的项，点击后不会执行'],
  ],
  [
    'numbers that are none',
    ['abc', '1,000', 5, ''].flatMap((value) =>
      ['defaultValue', 'max'].map((name) => ({
        ...{ type: 'number', field: 'a', title: `${value} ${name}` },
        options: { [name]: value },
      })),
    ),
    ['abc defaultValue、abc max 的默认值、最小值或最大值不是数字，不起作用'],
  ],
  [
    'pauses that somebody has taken for seconds',
    [3, 3000].map((interval) => ({
      type: 'carousel',
      title: `${interval}`,
      datasource: 'a',
      options: { interval },
    })),
    ['3 的切换间隔以毫秒计，现在太短，来不及看清'],
  ],
  [
    'buttons without a function',
    [
      { type: 'button', text: '保存', btnfun: 'custom', clickevent: '' },
      { type: 'button', text: '提交', btnfun: 'commit' },
      { type: 'btngroup', cols: [{ type: 'button', text: '复诊' }] },
      { type: 'button', text: '打印', clickevent: 'this.form.print()' },
    ],
    ['按钮 保存、复诊 没有选择“功能类型”，也没有“点击事件”，点击后没有反应'],
  ],
  [
    'menus without a script',
    [
      { type: 'imgmenu', title: '厂区', datasource: 'plant' },
      { type: 'menu', title: '导航', clickevent: 'this.open(item)' },
    ],
    ['菜单 厂区 没有“点击事件”，点击后没有反应'],
  ],
  [
    'parts that a click does not tell apart',
    [
      ...['item.code', 'item.title'].map((script) => ({
        ...{ type: 'menu', title: script, clickevent: `this.open(${script})` },
        options: {
          options: [
            { code: 'a', options: [{ code: 'b' }] },
            { code: 'c', options: [{ code: 'b' }] },
          ],
        },
      })),
      menu('空', 'open(item.code)', {}, { code: 'a' }, { options: [{}] }),
      menu('组', 'open(item.code)', { code: 'a', options: [{ code: 'b' }] }, { code: 'a' }),
      { type: 'tabpanel', title: '页签', cols: [{ name: 'pan_1' }, { name: 'pan_1' }] },
      { type: 'tabpanel', title: '旧页签', cols: [{ name: '' }, { name: '' }] },
      {
        ...grid({
          options: { custom: [{ name: 'a', buttons: [{ name: 'b' }] }, { buttons: [{ name: 'b' }] }] },
        }),
        custombtnclick: "if (name == 'b') this.open(row)",
      },
    ],
    ['item.code、空、页签、grid 中有编号或名称相同的项，点击时无法区分'],
  ],
  [
    'switches that need another setting',
    [
      { ...grid(), title: '交叉', bpivot: true },
      { ...grid(), title: '多级', istree: true, keyfield: 'id' },
      { ...grid(), title: '完整', bpivot: true, pivotcol: 'price', pivotcol1: 'sum' },
      { ...choice('类型', 'a'), options: { options: [{ label: '普通', value: 'a' }], browdata: true } },
    ],
    ['交叉: 交叉列信息未设置', '多级: 下级属性名称未设置', '类型: 未设定行数据源字段'],
  ],
  [
    'references that fill nothing',
    [
      grid(
        { ...price, label: '商品', edittype: 'refer', options: { options: pairs('a,b', 'price,prise') } },
        { ...price, label: '单位', edittype: 'refer', options: { options: pairs('a,b', 'price,count') } },
      ),
      { type: 'refer', field: 'a', title: '客户', options: pairs('a,b', 'a') },
    ],
    ['客户、商品 的参照对应字段不存在或不成对，选取后不会填入'],
  ],
  [
    'a default that is no system variable',
    ['@@depnam', '@@depname'].map((defaultValue) => ({
      ...{ type: 'text', field: 'a', title: defaultValue },
      options: { defaultValue },
    })),
    ['@@depnam 的默认值中有不存在的系统变量，会原样保存'],
  ],
  ['no list', [search('')], ['查询: 快速查询按钮未设置关联表格']],
  [
    'what is told to whoever opens the page',
    [
      { type: 'gantt', options: { idfield: 'id' } },
      { type: 'tree', options: { labelname: '' } },
      { type: 'refer', field: 'a', options: { autorefer: '1' } },
    ],
    ['gantt: Label字段未配置', 'tree: 树形控件label字段未设置', 'a: 参照框未选择参照窗体，不能选取'],
  ],
])('%s', (_name, controls, expected) => {
  // The controls stand in a column of a layout, not directly in the form, so each case also needs
  // the search to go down into nested lists.
  expect([
    ...gapsIn({ form: {}, list: [{ type: 'layout', cols: [{ items: controls }] }] }, [lines], formRenderers),
  ]).toEqual(expected)
})

// Rows of a data list that the user can edit are lost unless some script takes them up. The test
// draws the line between scripts that count as storing and those that merely touch the list.
test('changes that nothing stores', () => {
  // Differs from `lines` above all in its type, `datalist`; this decides whether edits need a
  // script of their own.
  const visits: DataSource = { ...lines, type: 'datalist', sourcecode: 'visits', dscode: 'list' }
  const note = { field: 'note', label: '诊断', edittype: 'text' }
  // `more` comes last, so a case can add event scripts to the table. `editable` goes to its one
  // column, which alone makes the table open to changes.
  const list = (title: string, more: object = {}, editable = true) => ({
    ...{ type: 'table', title, name: 'visits', datasource: 'visits', cols: [{ ...note, editable }], ...more },
  })
  // Names the list, but only as text handed to an export, which must not pass for storing it.
  const export_ = { type: 'button', text: '导出', clickevent: 'this.form.doExportList("visits")' }
  // Reads the rows through `this.form.data.visits`, which is enough to count as storing them.
  const save = { type: 'button', text: '保存', clickevent: 'this.store(this.form.data.visits)' }
  // Joins what is reported into one string: no gaps give an empty string, and a comparison with a
  // single message fails if a second one turns up.
  const told = (...controls: ControlDescriptor[]) =>
    [...gapsIn({ form: {}, list: controls }, [lines, visits], formRenderers)].join()
  // Its events can be moved with the mouse, so it needs a script in `eventdragevent` just as an
  // editable list needs one for its cells.
  const calendar = (title: string, eventdragevent = '') => ({
    ...{ type: 'calendar', title, alloweventmove: true, eventdragevent },
  })
  const text = (titles: string) => `${titles} 中的改动没有事件脚本保存，重新打开后会恢复原样`

  // Only the first list is named. Its button script merely calls `rowdblclick`, and the export
  // does not help it; the second has no editable column, and the third has a script in
  // `valuechanged`.
  expect(
    told(
      export_,
      list('就诊', { custombtnclick: 'this.rowdblclick(row)' }),
      list('只读', {}, false),
      list('自存', { valuechanged: 'x(row)' }),
    ),
  ).toBe(text('就诊'))
  // The script that stores may belong to another control: a button beside the list is enough to
  // silence the message.
  expect(told(save, list('就诊'))).toBe('')
  // The same editable column in a grid of `lines` needs no script, as that set is a `vobody` and
  // no `datalist`.
  expect(told(grid({ ...note, field: 'price', editable: true }))).toBe('')
  // Both calendars let events be moved; the one with a drag script is left out of the message.
  expect(told(calendar('复诊'), calendar('排班', 'x(info)'))).toBe(text('复诊'))
})

// The renderers of pages are used here, not those of forms, and what a chart lacks is reported one
// thing at a time.
test('a chart of no data set or of no values never comes, nor do cards', () => {
  const pie = { type: 'chart-pie', title: '用途' }
  const bound = { ...pie, options: { datasource: 'sums' } }
  const whole = { ...pie, options: { datasource: 'sums', yfield: 'sum' } }
  const bars = { ...bound, type: 'chart-bar', title: '月份' }
  const cards = (options: object) => ({ type: 'data-display', title: '销售额', options })
  // Looks at each chart alone and with no data sets at hand, so `sums` is an unknown name here;
  // that a name is set is enough for this check.
  const gaps = (chart: ControlDescriptor) => [...gapsIn({ form: {}, list: [chart] }, [], pageRenderers)]
  const noValues = '未设置要显示的值，不会显示'
  // The results follow the order of the inputs. The bare pie is told of its missing data set only,
  // not of the missing values as well; once bound, it is told of the values until `yfield` is
  // there. Cards need `count` and are not asked for a data set.
  expect([pie, bound, whole, bars, cards({ span: 8 }), cards({ count: 'sum' })].map(gaps)).toEqual([
    ['用途: 未设置数据源，不会显示'],
    [`用途: ${noValues}`],
    [],
    [`月份: ${noValues}`],
    [`销售额: ${noValues}`],
    [],
  ])
})

// These faults show only on a page as a whole: two filters may each be sound and still get in each
// other's way.
test('filters of a page that nobody can use, and a table of no columns', () => {
  const filter = (title: string, more: object) => ({ type: 'text', title, isfilter: true, ...more })
  const readOnly = { breadonly: true }
  // Makes one column for each flag, so `false, true` is a table of two columns of which the second
  // is shown.
  const table = (title: string, ...visible: boolean[]) => ({
    ...{ type: 'table', title, name: title, datasource: 'Lines' },
    cols: visible.map((visible) => ({ ...price, visible })),
  })
  // `琴主` and `今天` are both read-only, but the second has a default and so still filters by
  // something. `城市` and `客户` share the field `city`. `明细` has one visible column, which is enough.
  const list = [
    filter('门店', { field: '' }),
    filter('琴主', { field: 'who', options: readOnly }),
    filter('今天', { field: 'day', options: { ...readOnly, defaultValue: '@@curdate' } }),
    filter('城市', { field: 'city' }),
    filter('客户', { field: 'city' }),
    table('空表', false, false),
    table('明细', false, true),
  ]
  // Messages come by kind of fault and not by place in the list: the shared field is told before
  // the read-only filter, though `琴主` stands before `城市`.
  expect([...gapsIn({ form: {}, list }, [lines], pageRenderers)]).toEqual([
    '查询条件 门店 没有“绑定字段名”，选择后不起作用',
    '城市、客户 绑定同一字段，填写其中一个会覆盖其他',
    '查询条件 琴主 是只读的，不能填写',
    '表格 空表 没有勾选要显示的列',
  ])
})

// Only an input that people can write into needs a field, so the message must depend on more than
// an empty binding.
test('inputs of portal pages need a field where people can write into them', () => {
  // `isfilter: 0` counts as no filter, so `城市` gets the message for inputs and not the one for
  // filters without a field. The date is bound, the third input is read-only, and a label takes no
  // input.
  const list = [
    { type: 'text', title: '城市', isfilter: 0, field: '' },
    { type: 'date', title: '开始日期', field: 'dfrom' },
    { type: 'text', title: '说明', options: { breadonly: true } },
    { type: 'label', title: '标签' },
  ]
  expect([...gapsIn({ form: {}, list }, [], pageRenderers)]).toEqual(['控件[城市]未绑定数据源字段'])
})
