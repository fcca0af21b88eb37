// @vitest-environment happy-dom
import '@/lib/test-page'
import { describe, expect, test } from 'vitest'
import { drawBars } from '@/components/chart/bar'
import type { Draw } from '@/components/chart/drawing'
import { drawFunnel } from '@/components/chart/funnel'
import { drawGauge } from '@/components/chart/gauge'
import { drawPie } from '@/components/chart/pie'
import { drawRadar } from '@/components/chart/radar'
import { drawScatter } from '@/components/chart/scatter'
import { drawSunburst } from '@/components/chart/sunburst'
import { drawTree } from '@/components/chart/tree'
import { valueAt } from '@/components/designer/panel/conditions'
import { createPanel } from '@/components/designer/panel/create-panel'
import type { Panel } from '@/components/designer/panel/panel'
import { editorChoices } from '@/components/designer/panel/editors/choices'
import type { PanelRow, Target } from '@/components/designer/panel/rows'
import { writeAt } from '@/components/designer/panel/write'
import { copyObject } from '@/lib/format/text'
import * as designs from './design'

const shown = { show: true }
/**
 * Filled richly enough that a changed property has something to show on. The seriesname 'a' equals
 * the name of the first axis, which the test on renaming an axis relies on.
 */
const options = {
  xfield: 'name',
  yfield: 'amount',
  otherfield: 'kind,7',
  datasource: 'rows',
  title: { ...shown, text: '标题', subtext: '副标题' },
  legend: shown,
  shap: 'circle',
  indicator: [{ title: '金额', field: 'amount' }],
  yaxis: [
    { name: 'a', position: 'left' },
    { name: 'b', position: 'right' },
  ],
  seriesvalue: [{ field: 'amount', charttype: 'bar', seriesname: 'a' }],
  series: {
    label: shown,
    emphasis: { label: shown },
    leaves: { position: 'right' },
    seriesfield: 'kind',
    valuefield: 'amount',
  },
}
/**
 * The key 7 is there because otherValue answers '7' for plain texts: a field setting changed to
 * '7' then finds the value 8 instead of nothing.
 */
const rows = [{ name: '1', amount: 12.3456, kind: 'a', 7: 8, children: [{ name: '2', value: 2 }] }]

/** What the library gets, with an answer of its functions in their place. */
function drawn(draw: Draw, given: Target, bdev: boolean): string {
  const { option } = draw({ config: { options: given }, rows, bdev })
  // One argument made to suit various callbacks, whether they read a range, a name or a list of
  // data.
  const asked = { min: 1, max: 10, name: '1', data: [0, 1, 2, 3] }
  // JSON.stringify leaves functions out, so without this replacer a setting that only alters a
  // callback would seem to change nothing.
  return JSON.stringify(option, (_key, value: unknown) => {
    if (typeof value !== 'function') return value
    try {
      return String(Reflect.apply(value, undefined, [asked]))
    } catch {
      // A callback that fails on the invented argument counts as an empty text, so that it does
      // not end the whole comparison.
      return ''
    }
  })
}

/**
 * Finds a value unlike the present one that suits the row's editor. Lists are filled by calling it
 * again for each input of an entry.
 */
function otherValue({ editor, path = '' }: PanelRow, target: Target, panel: Panel): unknown {
  const value = valueAt(target, path)
  // An unset switch counts as blankIsOn says: if blank means on, the other value is false.
  if (editor?.kind === 'switch') return !(value ?? editor.blankIsOn)
  if (editor?.kind === 'number') return 7
  if (editor?.kind === 'colour') return 'teal'
  if (editor?.kind === 'buttons') {
    const choices = editorChoices(editor.choices, target, panel).map(([choice]) => choice)
    // Takes the last choice that is not the current one: of left, center and right it gives right,
    // but center if right is already set.
    return choices.filter((choice) => choice !== value).at(-1)
  }
  if (editor?.kind !== 'list') return '7'
  // Starts from the entry that the panel's own add button would make, or from an empty object if
  // the editor names none.
  const entry = editor.list.add?.entry?.([], target) ?? {}
  for (const input of editor.list.inputs ?? []) {
    writeAt(entry, input.path ?? '', otherValue(input, entry, panel))
  }
  return [entry]
}

/** The rows that can be set without any change in what is drawn. */
function idleRows(
  rows: readonly PanelRow[],
  target: Target,
  panel: Panel,
  draw: (target: Target) => string,
): string[] {
  // Drawn once from the untouched target, as the measure for each row.
  const before = draw(target)
  const idle = rows.filter((row) => {
    // A row without a path sets nothing, and a row whose condition fails is not on the panel, so
    // neither can be called idle.
    if (!row.path || (row.when && !row.when(target, panel))) return false
    // Each row changes a fresh copy; otherwise the change of one row would still be there when the
    // next is compared.
    const changed = copyObject(target)
    writeAt(changed, row.path, otherValue(row, target, panel))
    return draw(changed) === before
  })
  // Labels rather than rows, so that a failed check names the properties at fault.
  return idle.map(({ label = '' }) => label)
}

/** They are read by others than the functions that draw. */
const elsewhere = /^(名称|高度|数据源)$/
/** On the canvas invented figures stand in place of these. */
const aboutData = /字段|小数位数|轴?最[大小]值$/

describe.each(['portal', 'screen'] as const)('for a %s', (designer) => {
  test.each([
    ['pieChart', drawPie],
    ['funnelChart', drawFunnel],
    ['gaugeChart', drawGauge],
    ['radarChart', drawRadar],
    ['treeChart', drawTree],
    ['sunburstChart', drawSunburst],
    ['scatterChart', drawScatter],
    ['barChart', drawBars],
  ] as const)('each property of a %s shows, on pages and on the canvas', (name, draw) => {
    const { type, rows = {} } = designs[name]
    // Both settings of auto are tried, so that rows shown in only one of them are tested too.
    for (const auto of [true, false]) {
      const config = { type, options: { ...options, series: { ...options.series, auto } } }
      const { panel } = createPanel(() => config)
      // The panel stays the same while bdev chooses between page and canvas. Labels matching
      // elsewhere are dropped in both cases, and isLeftOut drops further ones.
      const idle = (bdev: boolean, isLeftOut: (label: string) => boolean) =>
        idleRows(rows[designer] ?? [], config, panel, (target) =>
          drawn(draw, target.options as Target, bdev),
        ).filter((label) => !elsewhere.test(label) && !isLeftOut(label))
      expect(idle(false, () => false)).toEqual([])
      // On the canvas the rows about data may be idle, since their figures are invented there.
      expect(idle(true, (label) => aboutData.test(label))).toEqual([])
    }
  })

  test.each(['options.yaxis', 'options.seriesvalue'])('each property of an entry of %s shows', (path) => {
    const config = { type: 'chart-bar', options }
    const { panel, dialogs } = createPanel(() => config)
    const editor = designs.barChart.rows?.[designer]?.find((row) => row.path === path)?.editor
    // The properties of an entry appear only in the dialog that adding one opens, so the test runs
    // the add action and reads the rows from there.
    if (editor?.kind === 'list') editor.list.add?.run?.(config, panel)
    const [opened] = dialogs
    const rows = opened?.kind === 'entry' ? (opened.dialog.rows ?? []) : []
    const [first, ...others] = valueAt(config, path) as Target[]
    // Puts the changed entry in first place and keeps the others, so that a difference in the
    // drawing comes from that entry alone.
    const drawWith = (entry: Target) => {
      const changed = copyObject(config)
      writeAt(changed, path, [entry, ...others])
      return drawn(drawBars, changed.options, false)
    }
    // Without this check an unopened dialog would go unnoticed: with no rows there are no idle
    // ones, and the next line would pass.
    expect(rows.length).toBeGreaterThan(4)
    expect(idleRows(rows, first ?? {}, panel, drawWith)).toEqual([])
  })

  test('a series stays on its axis when that gets another name', () => {
    // A copy, because keeping the dialog writes into the config and the options are shared with
    // the other tests.
    const config = { type: 'chart-bar', options: copyObject(options) }
    const { panel, dialogs } = createPanel(() => config)
    const editor = designs.barChart.rows?.[designer]?.find(({ path }) => path === 'options.yaxis')?.editor
    const [axis] = config.options.yaxis
    if (editor?.kind === 'list' && axis) editor.list.link?.open(axis, 0, panel)
    const [opened] = dialogs
    // Renames the first axis from 'a' to 'c' as the dialog would; the series that named 'a' has to
    // follow.
    if (opened?.kind === 'entry') opened.dialog.keep?.({ ...opened.dialog.entry, name: 'c' })
    expect([axis?.name, config.options.seriesvalue[0]?.seriesname]).toEqual(['c', 'c'])
  })
})
