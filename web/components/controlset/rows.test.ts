// @vitest-environment happy-dom
import '@/lib/test-page'
import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { TableDescriptor } from '@common/design'
import type { Designer } from '@/components/designer/core/designer'
import type { DataSource } from '@/components/designer/core/data-source'
import { valueAt } from '@/components/designer/panel/conditions'
import { createPanel, type OpenPanel } from '@/components/designer/panel/create-panel'
import { editorChoices } from '@/components/designer/panel/editors/choices'
import {
  dataSet,
  type EventRow,
  text,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { allDesigns, findDesign } from '@/components/formitem/design'
import { portalPanel } from '@/components/portaldesign/panel/portal-panel'
import { screenPanel } from '@/components/screendesign/panel/screen-panel'
import { screenRenderers } from '@/components/screenshow/screen-renderers'
import { copyObject } from '@/lib/format/text'
import type { EventScript } from '@/lib/scripts/events'
import { eventsOf, formPanel, panelRows } from './panel-kind'

// Vitest lifts this call above the imports, so the panel code loaded there already gets the mocked
// messages.
vi.mock('@/lib/messages')
const spacing = { margin: '', padding: '' }
// Both form styles are one and the same object, so a write to one would show in the other.
Object.assign(window, { globalinfo: { formstyle: spacing, formstyle_mobile: spacing } })

const cols = [{ field: 'ccode', title: 'code', label: 'code', key: 'a' }]
/**
 * Each source has its type as its code too, so a test can name one by type, such as 'vobody'. All
 * four share one list of columns.
 */
const datasource = (['vohead', 'vobody', 'datalist', 'ajax'] as const).map((type): DataSource => ({
  type,
  sourcecode: type,
  dscode: type,
  title: type,
  cols,
}))

/** The keys of all scripts that the run time makes methods of. */
const tables = import.meta.glob<Record<string, unknown>>('/web/components/**/events.ts', { eager: true })
/**
 * An export of an events module may be a list or a single event; flat() brings both to one level.
 * The cast checks nothing: a value without a key would only add undefined to the set.
 */
const knownKeys = new Set(
  Object.values(tables)
    .flatMap((table) => Object.values(table).flat())
    .map((event) => (event as EventScript).key),
)

/**
 * The pattern names a single file, so there is one entry at most. Without it the list is empty,
 * and withoutEnglish then reports nothing at all.
 */
const [languages = []] = Object.values(
  import.meta.glob<{ texts: Record<string, string> }[]>(
    '/server/company/standard/company/translations.json',
    { eager: true, import: 'default' },
  ),
)
/**
 * A text is reported when it holds a Han character and at least one entry of languages has an
 * empty or missing translation for it. Undefined and texts in Latin letters alone pass.
 */
const withoutEnglish = (...texts: (string | undefined)[]) =>
  texts
    .filter((text) => text && /\p{Script=Han}/u.test(text) && languages.some(({ texts }) => !texts[text]))
    .map((text) => `${text} has no English text`)

function open(config: Target): OpenPanel {
  return createPanel(() => config, {
    DataSource: datasource,
    gridControls: [{ type: 'table', name: 'table' } as TableDescriptor],
    viewsControl: [],
  })
}

/** What is wrong with the rows for a record, and with those of its lists and of the dialogs that add to them. */
function faultsIn(rows: readonly PanelRow[], record: Target, opened: OpenPanel): string[] {
  const { panel, dialogs } = opened
  return rows.flatMap((row) => {
    const name = `${row.label ?? row.placeholder ?? ''} (${row.path ?? ''})`
    const faults = withoutEnglish(row.label, row.note, row.placeholder, row.beside?.text)
    // The result is dropped: the condition runs so that one that throws on this record fails the
    // test. The rows are checked whether or not it holds.
    row.when?.(record, panel)

    const { path, editor = text() } = row
    if ('choices' in editor) {
      const choices = editorChoices(editor.choices, record, panel)
      // Names of regions stay as they are.
      if (choices.length < 100) faults.push(...withoutEnglish(...choices.map(([, label]) => label)))
      const values = choices.map(([value]) => value)
      // A set keeps equal values once, so values 1, 2, 2 give size 2 against length 3 and are
      // reported.
      if (new Set(values).size < values.length) faults.push(`${name} offers a value twice`)
    }
    if (editor.kind === 'info') editor.text(record, panel)
    if (editor.kind === 'action') faults.push(...withoutEnglish(editor.action.text))
    // A row without a path writes nothing, so the trial edit below is left out.
    if (path === undefined) return faults

    // Each row edits a copy of its own, so its 'new' doesn't reach the checks of the rows after
    // it.
    const changed = reactive(copyObject(record))
    const way = path.split('.').slice(0, -1)
    // Walks the holders from the outside in: for 'a.b.c' it looks at 'a', then at 'a.b'. The first
    // that holds a filled plain value, such as a text or a number, blocks the path. Missing, empty
    // and zero holders pass.
    const blocked = way.find((_name, index) => {
      const holder = valueAt(record, way.slice(0, index + 1).join('.'))
      return holder && typeof holder !== 'object'
    })
    if (blocked) faults.push(`${name} would write over ${blocked}`)
    panel.edit(changed, path, 'new')
    // This comes after the edit, because it derives other settings from the value just written.
    row.afterEdit?.(changed, panel)
    if (editor.kind !== 'list') return faults

    // A fresh copy, since the one above has had 'new' written to the path where the list belongs.
    const target = reactive(copyObject(record))
    const { list } = editor
    list.add?.run?.(target, panel)
    // Taking the dialog off the stack keeps the next list from finding it again. If nothing was
    // opened, pop gives undefined and the recursion is skipped.
    const dialog = dialogs.pop()
    if (dialog?.kind === 'entry') {
      faults.push(...faultsIn(dialog.dialog.rows ?? [], dialog.dialog.entry, opened))
    }
    return [...faults, ...faultsInList(list, target, opened).map((fault) => `${name}: ${fault}`)]
  })
}

/**
 * Builds the entry that adding would give, from an empty list, and runs the checks of faultsIn on
 * its inputs. Children get that entry as their target, so nested lists are checked level by level.
 * Without an entry function, an empty record stands in.
 */
function faultsInList(list: ListEditor, target: Target, opened: OpenPanel): string[] {
  const entry = reactive(list.add?.entry?.([], target) ?? {})
  list.link?.text(entry, opened.panel)
  const children = list.children ? faultsInList(list.children.list, entry, opened) : []
  const texts = withoutEnglish(list.add?.text, ...(list.buttons ?? []).map(({ text }) => text))
  return [...texts, ...faultsIn(list.inputs ?? [], entry, opened), ...children]
}

/**
 * The comma runs the condition for its possible throw alone; what decides is whether the key is
 * known.
 */
const unknownEvents = (events: readonly EventRow[], record: Target, { panel }: OpenPanel) =>
  events.filter(({ key, when }) => (when?.(record, panel), !knownKeys.has(key))).map(({ key }) => key)

/**
 * Pairs each kind of panel with the form and with the defaults of each design. A type that has no
 * design for a designer yields an empty record, whose title reads 'undefined'.
 */
const selections = [formPanel, portalPanel, screenPanel].flatMap((kind) => {
  const { designer } = kind
  const controls = allDesigns.map(({ type }) => findDesign(type, designer)?.defaults ?? {})
  return [{ type: 'form' }, ...controls].map(
    (record) => [designer, String(record.type), record, kind] as const,
  )
})

test.each(selections)('%s: %s', (_designer, type, defaults, kind) => {
  const record = reactive(copyObject<Target>(defaults))
  const opened = open(record)
  const { watches = [] } = kind.settings
  // Watches belong to the form as a whole, so they join the rows there and nowhere else.
  const rows = [...panelRows(record, kind), ...(type === 'form' ? watches : [])]
  expect(faultsIn(rows, record, opened)).toEqual([])
  expect(rows.filter(({ path }) => path === 'name').length).toBeLessThan(2)
  const events = eventsOf(record, kind)
  expect(unknownEvents(events, record, opened)).toEqual([])
  expect(events.flatMap(({ label, title, note }) => withoutEnglish(label, title, note))).toEqual([])

  // Older and pasted controls lack most records.
  const bare = reactive({ type })
  expect(faultsIn(panelRows(bare, kind), bare, open(bare))).toEqual([])
})

test('a button is called after its function until somebody has named it', () => {
  const button = reactive(copyObject<Target>(findDesign('button', 'form')?.defaults ?? {}))
  const opened = open(button)
  const row = panelRows(button, formPanel).find(({ path }) => path === 'btnfun')
  // Edit and afterEdit run in the same order as in faultsIn; the text under test is set by the
  // second, from the function's name.
  const choose = (name: string) => {
    opened.panel.edit(button, 'btnfun', name)
    row?.afterEdit?.(button, opened.panel)
    return button.text
  }
  // 'custom' brings no text of its own, so the third call still finds '保存' from the second.
  expect([choose('add'), choose('save'), choose('custom')]).toEqual(['新增', '保存', '保存'])
  button.text = '存盘'
  expect(choose('add')).toBe('存盘')
})

test('a grid pages the lines of a record itself, and leaves lists to the server', () => {
  const choose = (datasource: string) => {
    const grid = reactive({ ...copyObject<Target>(findDesign('table', 'form')?.defaults ?? {}), datasource })
    const row = panelRows(grid, formPanel).find(({ path }) => path === 'datasource')
    // The source already stands in the record here, so afterEdit can run without an edit before
    // it.
    row?.afterEdit?.(grid, open(grid).panel)
    return (grid as Target).pagetype
  }
  expect([choose('vobody'), choose('datalist')]).toEqual(['inner', 'remote'])
})

test('the panel of an older grid shows what its missing settings act as', () => {
  const rows = panelRows(reactive({ type: 'table', bpivot: true, cols: [{ autosum: true }] }), formPanel)
  // Collects, as pairs of path and value, what button rows show while their setting is missing;
  // rows without such a value drop out.
  const preset = rows.flatMap(({ path, editor }) =>
    editor?.kind === 'buttons' && editor.unset ? [[path, editor.unset]] : [],
  )
  expect(Object.fromEntries(preset)).toMatchObject({
    ...{
      pagetype: 'inner',
      sorttype: 'inner',
      mobiletype: 'template',
      summarytype: 'client',
      size: 'medium',
    },
  })
  expect(rows.map(({ label }) => label)).toEqual(expect.arrayContaining(['交叉列名', '移动显示模板']))
})

test('designers read how much of a list a chart shows', () => {
  // Gives the warning for a source beside the given grids. An editor without a warning would give
  // false, which fails toBe('') as well as toMatch.
  const hintWith = (
    grids: { type?: string; datasource: string; pagetype?: string }[],
    code = 'datalist',
    config: Target = { type: 'carousel' },
  ) => {
    const kind = { renderers: screenRenderers } as Designer['kind']
    const { panel } = createPanel(() => config, {
      DataSource: datasource,
      gridControls: grids as TableDescriptor[],
      kind,
    })
    const editor = dataSet()
    return 'warning' in editor && editor.warning?.(code, panel)
  }
  expect(hintWith([{ datasource: 'other' }])).toMatch('前100行')
  // Codes are compared without regard to case, so 'DataList' counts as a grid on 'datalist'. The
  // hint then speaks of the current page instead of the first 100 rows.
  expect(hintWith([{ datasource: 'DataList' }])).toMatch('当前页')
  expect(hintWith([{ datasource: 'datalist', pagetype: 'inner' }])).toBe('')
  // A table without a pagetype acts as 'inner', the same preset as in the test above, so no hint
  // is due.
  expect(hintWith([{ type: 'table', datasource: 'datalist' }])).toBe('')
  expect(hintWith([], 'ajax')).toBe('')
  for (const type of ['chart-bar', 'ring', 'cascader']) expect(hintWith([], 'datalist', { type })).toBe('')
  expect(hintWith([], 'datalist', { type: 'select', options: { bremote: 1 } })).toBe('')
})
