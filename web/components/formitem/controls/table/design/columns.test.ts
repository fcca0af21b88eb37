// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { createPanel } from '@/components/designer/panel/create-panel'
import type { EntryDialog } from '@/components/designer/panel/panel'
import { editorChoices } from '@/components/designer/panel/editors/choices'
import type { Target } from '@/components/designer/panel/rows'
import { fieldPath, type FormulaModule } from '@/components/shared/formula/insertions'
import { withFields } from '@/components/zolvatable/core/value-formula'
import { formColumns, portalColumns } from './column-dialogs'
import { openTableColumnWin, refreshCols } from './columns'
import { showFormula } from './display-formula'
import { elementRows } from './element-rows'
import { elementList } from './elements'
import { headButtonList } from './head-buttons'
import { screenColumns } from './screen-columns'

/** A panel over a grid; `dialog` is the one that was opened last. */
function panelOver(cols: Target[], source: Target[] = []) {
  // The name `lines` has to match the `sourcecode` below, as that is how the table refers to its
  // data set.
  const config = reactive<Target>({ type: 'table', datasource: 'lines', cols })
  const datasource = [
    { type: 'vobody', sourcecode: 'lines', dscode: 'order', title: '', cols: source },
  ] as const
  const touch = vi.fn()
  // The panel reads its control through this object, so a test can select another one while a
  // dialog is still open.
  const selection = { config }
  const { panel, dialogs } = createPanel(() => selection.config, { touch, DataSource: datasource })
  // Looks up the last dialog at each call, so call it again after opening another. `reactive`
  // returns the same proxy for the same entry, so repeated calls share their edits.
  const dialog = () => {
    const last = dialogs.at(-1)
    if (last?.kind !== 'entry') throw new Error('No dialog is open')
    return { ...last.dialog, entry: reactive(last.dialog.entry), panel: last.panel }
  }
  return { panel, config, touch, dialog, selection }
}

/**
 * Columns without a field, such as formulas, are named by their label.
 */
const fields = (config: Target) => (config.cols as Target[]).map(({ field, label }) => field ?? label)

test('a refresh follows the data set, keeps settings and other columns, and brings new fields hidden', () => {
  // Only `a` is to go: `b` is in the data set, the formula has no field, and `own` stays although
  // the set lacks it.
  const columns = [
    { coltype: '', field: 'a', label: 'A' },
    { field: 'b', width: 7 },
    { coltype: 'formula', label: 'F' },
    { field: 'own' },
  ]
  // `c` comes twice but may be added once, and `x` has no key and is not added at all.
  const { panel, config } = panelOver(columns, [
    { field: 'b', key: 1 },
    { field: 'c', key: 2 },
    { field: 'c', key: 3 },
    { field: 'x' },
  ])
  expect(String(refreshCols(panel))).toMatch(/移除：A$/)
  expect(fields(config)).toEqual(['b', 'F', 'own', 'c'])
  expect(config.cols).toMatchObject([{ width: 7 }, {}, {}, { visible: false }])
})

// The empty list of fields stands for the failed read. Taken at its word, it would remove `a`.
test('a data set that could not be read takes no column away', () => {
  const { panel, config, touch } = panelOver([{ field: 'a' }])
  refreshCols(panel)
  expect(fields(config)).toEqual(['a'])
  expect(touch).not.toHaveBeenCalled()
})

test('a column is edited as a copy, which takes its place only when it is kept', () => {
  const { panel, config, touch, dialog } = panelOver([
    { key: 'k', field: 'a', parentlabel: 'P' },
    { field: 'b' },
  ])
  openTableColumnWin(panel, formColumns, 0)
  const { entry, keep, panel: inside } = dialog()
  // An index column holds no data, so keeping it also empties `parentlabel`; until then the stored
  // column still has `P`.
  inside.edit(entry, 'coltype', 'index')
  inside.edit(entry, 'options.options.min', 3)
  // Opening the dialog has already given the stored column its missing settings, hence the empty
  // `min`. That does not count as a change of the design, and the 3 lives only in the copy.
  expect(config.cols).toMatchObject([{ parentlabel: 'P', options: { options: { min: '' } } }, {}])
  expect(touch).not.toHaveBeenCalled()
  keep?.(entry)
  expect(config.cols).toMatchObject([
    { key: 'k', coltype: 'index', parentlabel: '', options: { options: { min: 3 } } },
    { field: 'b' },
  ])
  expect(touch).toHaveBeenCalled()
})

test('formulas go on naming a column that gets another title', () => {
  const column = (label: string) => ({ field: label, label })
  // 数量 is also the beginning of 数量二, so a plain text replacement would damage the second name.
  const formula = { coltype: 'formula', displayFormula: 'return 数据列.数量 * 数据列.数量二 + 数据列.数量' }
  const { panel, config, dialog } = panelOver([column('数量'), column('数量二'), formula])
  openTableColumnWin(panel, formColumns, 0)
  const { entry, keep } = dialog()
  keep?.({ ...entry, label: '件数' })
  expect(config.cols).toMatchObject([
    {},
    {},
    { displayFormula: 'return 数据列.件数 * 数据列.数量二 + 数据列.件数' },
  ])
})

/**
 * Checks a changed copy, so one dialog can be tried with several values without keeping any of
 * them.
 */
const faultOf = ({ fault, entry }: Pick<EntryDialog, 'fault' | 'entry'>, change: Target) =>
  fault?.({ ...entry, ...change })

test('a column is kept only with what it needs to work', () => {
  const { panel, dialog } = panelOver([])
  openTableColumnWin(panel, formColumns)
  expect(faultOf(dialog(), { formulafields: ['a'], formula: '' })).toBe('关联计算公式未填写')
  expect(faultOf(dialog(), { coltype: 'link' })).toBe('虚拟按钮名称未填写')
  // A link that opens a form needs no button name.
  expect(faultOf(dialog(), { coltype: 'link', islink: true })).toBeUndefined()
})

test('portal pages keep a column as it was left, in its own table', () => {
  const { panel, config, dialog, selection } = panelOver([{ key: 'k', field: 'a', parentlabel: 'P' }])
  openTableColumnWin(panel, portalColumns, 0)
  const { entry, fault, keep } = dialog()
  // The same unnamed link that a form's dialog refuses passes here, since portal columns have no
  // check.
  Object.assign(entry, { coltype: 'link' })
  expect(fault?.(entry)).toBeUndefined()
  Object.assign(entry, { coltype: 'index' })
  // Selects another table before the dialog is confirmed; the column must still go back to the one
  // it was opened from.
  selection.config = { type: 'table', cols: [] }
  keep?.(entry)
  // `P` survives the change to an index column, because nothing tidies portal columns.
  expect(config.cols).toMatchObject([{ key: 'k', coltype: 'index', parentlabel: 'P' }])
})

test('the formula of a column tells columns apart that have one title below different upper headers', () => {
  const amountOf = (parentlabel: string, field: string) => ({ field, label: '金额', parentlabel })
  // The brackets and percent sign cannot follow a dot in a script, and 金额 stands twice, so neither
  // title works as a plain name.
  const cols = [{ field: 'n', label: '数量(%)' }, amountOf('1月', 'jan'), amountOf('2月', 'feb')]
  const { panel, dialog } = panelOver(cols)
  showFormula(reactive({}), panel)
  const { entry, fault } = dialog()
  const [module] = entry.fields as [FormulaModule]
  // Takes the text the formula dialog would insert for each column, then has `withFields` turn it
  // back into field names; getting `jan` and `feb` shows that the two equal titles stay apart.
  const inserted = module.fields?.map((field) => fieldPath(module, field)) ?? []
  expect(withFields(inserted.join(' '), cols)).toBe('item.n item.jan item.feb')
  expect(module.fields?.map(({ title }) => title)).toEqual(['数量(%)', '1月 金额', '2月 金额'])
  expect(fault?.({ value: `return ${inserted.join(' + ')}` })).toBeUndefined()
})

test('scripts tell the parts of custom columns apart: a name stands once, in the column at hand as well', () => {
  // This column is already in the table, while the one made below is not, so the check has to look
  // in both places.
  const stored = { key: 1, coltype: 'custom', options: { custom: [{ name: 'print' }] } }
  const { panel, dialog } = panelOver([stored])
  const column = reactive<Target>({ coltype: 'custom' })
  const add = () => elementList(elementRows).add?.run?.(column, panel)
  add()
  expect(faultOf(dialog(), { name: 'print' })).toBe('名称有重复')
  // The suggested name is free for now. Once the element is kept, the next one starts with the
  // same name and clashes with it.
  expect(faultOf(dialog(), {})).toBeUndefined()
  dialog().keep?.(dialog().entry)
  add()
  expect(faultOf(dialog(), {})).toBe('名称有重复')
})

test('big screens keep the choices of a stored column, and offer the formats that suit its values', () => {
  // Here `options.options` is the list of choices itself, where form columns have a settings
  // object; keeping the column must not replace it.
  const stored = { field: 'a', viewtype: 'number', options: { options: [{ value: 1 }] } }
  const { panel, config, dialog } = panelOver([stored])
  openTableColumnWin(panel, screenColumns, 0)
  const { entry, keep, rows = [] } = dialog()
  const editor = rows.find(({ path }) => path === 'viewformatter')?.editor
  // Asks for the choices as if the entry had the given type, leaving the entry unchanged. If the
  // row had no select editor, this would give false and the expectations would fail.
  const formats = (viewtype: string) =>
    editor?.kind === 'select' &&
    editorChoices(editor.choices, { ...entry, viewtype }, panel).map(([format]) => format)
  expect(formats('number')).toEqual(['', '#,###.0000', '#,###.000', '#,###.00', '#,###.0', '#,###'])
  expect(formats('date')).not.toContain('#,###')
  expect(formats('date')).toContain('YYYY-MM-DD')
  keep?.(entry)
  expect(config.cols).toMatchObject([{ options: { options: [{ value: 1 }] } }])
})

test("a table's head gets its button when the dialog is confirmed, and a stored one keeps what the dialog lacks", () => {
  const { panel, config, dialog } = panelOver([])
  // Adding only opens the dialog; the table has no `btns` until the button is kept.
  headButtonList.add?.run?.(config, panel)
  expect(config.btns).toBeUndefined()
  const { entry, keep } = dialog()
  keep?.(entry)
  const [button = {}] = config.btns as Target[]
  // Set on the stored button after the first dialog, as a value the dialog does not offer; the
  // second keep has to leave it in place while changing the label.
  button.remark = 'own'
  headButtonList.link?.open(button, 0, panel)
  const again = dialog()
  again.keep?.({ ...again.entry, label: '刷新' })
  expect(config.btns).toMatchObject([{ btntype: 'text', label: '刷新', remark: 'own' }])
})
