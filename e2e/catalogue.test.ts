// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import type { BrowserContext } from 'playwright-core'
import { readFileSync } from 'node:fs'
import { beforeAll, expect, test, vi } from 'vitest'
import { childLists, type ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { eventsOf } from '@/components/controlset/panel-kind'
import { freshControl } from '@/components/designer/palette/fresh-control'
import { store } from '@/lib/store'
import { inLanguage } from '@/lib/translated-data'
import { keepTable } from '@/lib/translation'
import { dataSetsAt } from './catalogue/data-sets'
import { catalogues, dropAll } from './catalogue/designers'
import { draw, type Case } from './catalogue/pages'
import { bind, changesOf, picture } from './catalogue/settings'
import { prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

type Designer = keyof typeof catalogues

/** Show nothing before somebody fills them. */
const holders = ['layout', 'view', 'btngroup', 'usertmp']

const pages: Record<Designer, { route: string; unseen: readonly string[]; told: readonly string[] }> = {
  form: {
    /** The demo form whose record and data sets stand behind everything here. */
    route: '/show?formid=gallery&key=gallery-1',
    /** The types that nothing is to be seen of. */
    unseen: [
      ...holders,
      'container',
      // They wait for a script, a file, a page or an approval.
      ...['timer', 'pdfview', 'router', 'flowurgent', 'flowaprrove'],
      // Entries and tags that only people add.
      ...['zolvaheadertab', 'tagdata'],
    ],
    /** Settings that a control can't do without, and that no designer can know before. */
    told: ['在线文档未设置文件名称'],
  },
  portal: {
    route: '/pshow?formid=gallery',
    unseen: [
      ...holders,
      'router',
      // The canvas says that portal pages don't show these outside groups, or at all.
      ...['dropdownbtn', 'divider'],
      // No record is open.
      'tag 字段绑定',
    ],
    told: ['字段[refer]未设置参照窗体'],
  },
  part: {
    route: '/partshow?formid=gallery',
    unseen: [...holders, 'dropdownbtn', 'tag 字段绑定'],
    told: ['字段[refer]未设置参照窗体'],
  },
  screen: {
    route: '/scshow?formid=gallery',
    unseen: ['layout', 'usertmp', 'card', 'image', 'timer'],
    told: ['百分比圆环控件数据源未设置确定'],
  },
}

/** Rows that never show here. */
const hidden = [
  // They follow settings that are left alone.
  ...['pivotcol', 'pivotcol1', 'menutitlefield', 'displayitems', 'second', 'numfield', 'field', 'urlfield'],
  ...['options.datasourcefield', 'options.labelname', 'options.valuename'],
  // For summed columns, for switches without values of their own, and for another edition of the server.
  ...['summarytype', 'options.defaultValue', 'options.route'],
]

let context: BrowserContext
const offered = {} as Record<Designer, ReturnType<typeof offer>>

beforeAll(async () => {
  // Rows that choose an icon open a page of icons.
  vi.spyOn(window, 'open').mockReturnValue(null)
  const page = await openAs('sheji', '/index')
  context = page.context()
  await context.route(`**/${picture}*`, (route) =>
    route.fulfill({ path: 'server/company/standard/photo.png' }),
  )
  const list = await dataSetsAt(page, server.page('/formdesign?formid=gallery'))
  await page.close()
  for (const name of Object.keys(catalogues) as Designer[]) offered[name] = offer(name, list)
})

/** What a palette offers, dropped and bound to data, and the same with other settings. */
function offer(name: Designer, dataSets: readonly DataModelEntry[]) {
  const { panel } = catalogues[name]
  const { designer, dropped } = dropAll(catalogues[name], dataSets)
  for (const control of dropped) bind(control, panel, designer)
  return {
    designer,
    dropped,
    panel,
    changes: dropped.map((control) => changesOf(control, panel, designer)),
  }
}

/** Draws controls as the designer's pages do. */
function drawn(name: Designer, cases: readonly Case[], width: number, unseen: readonly string[] = []) {
  const settings = offered[name].designer.controls.form
  const address = server.page(pages[name].route)
  return draw(cases, { context, address, width, settings, inRows: name === 'screen', unseen })
}

/** What that told, all being seen that can be. */
async function toldBy(name: Designer, cases: readonly Case[], width = 1366): Promise<string[]> {
  const { unseen } = pages[name]
  const { told, blank } = await drawn(name, cases, width, unseen)
  const known = unseen.filter((one) => !one.includes(' ') || cases.some(({ changes }) => changes))
  expect.soft([...blank].sort()).toEqual(known.sort())
  // Without the time in names that a drop gave.
  return [...new Set(told.map((text) => text.replace(/_\d+/g, '')))]
}

test('each row of the property panels shows for some control', () => {
  const all = Object.values(offered).flatMap(({ changes }) => changes)
  const shown = new Set(all.flatMap(({ rows, waiting }) => rows.filter((row) => !waiting.has(row))))
  const others = all.flatMap(({ waiting }) => [...waiting]).filter((row) => !shown.has(row))
  expect(new Set(others.map(({ path }) => path))).toEqual(new Set(hidden))
})

test.each<[Designer, number]>([
  ['form', 1366],
  ['form', 390],
  ['portal', 1366],
  ['part', 1366],
  ['screen', 1366],
])(
  'all that a %s can hold is drawn, as offered and with each setting changed, %i px wide',
  async (name, width) => {
    const { dropped, changes } = offered[name]
    const cases = [...dropped.map((control) => ({ control })), ...changes.flatMap(({ changed }) => changed)]
    expect(await toldBy(name, cases, width)).toEqual(pages[name].told)
  },
)

test('what designers drop and insert is written in their language', () => {
  const read = (path: string) => readFileSync(`server/company/standard/company/${path}`, 'utf8')
  const [english] = JSON.parse(read('translations.json')) as [{ texts: Record<string, string> }]
  const langinfo = Object.entries(english.texts).map(([cdes, clang1]) => ({ cdes, clang1 }))
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo })
  store.set('zolva_lang', 'clang1')
  const palettes = Object.values(catalogues).flatMap(({ palette }) => palette.groups)
  const dropped = palettes.flatMap(({ entries }) =>
    typeof entries === 'function' ? [] : entries.map(freshControl),
  )
  const snippets = inLanguage(JSON.parse(read('snippets.json')))
  store.set('zolva_lang', '')
  const texts = JSON.stringify([dropped, snippets]).match(/"[^"]*\p{Script=Han}[^"]*"/gu)
  expect([dropped.length > 200, texts]).toEqual([true, null])
})

/** The control with five inputs in each of its lists, and an input behind it. */
function filled(control: ControlDescriptor, height: string): Case[] {
  const copy = { ...(JSON.parse(JSON.stringify(control)) as ControlDescriptor), height, mobiledistypepc: '' }
  const inputs = (place: string) =>
    Array.from({ length: 5 }, (_, index) => ({
      type: 'text',
      key: `${place}${index}`,
      field: 'text',
      title: '名称',
    }))
  for (const list of childLists(copy)) {
    const parts = list.filter(({ type }) => !type)
    for (const [index, part] of parts.entries()) part.items = inputs(`${copy.type}-${index}-`)
    if (!parts.length) list.push(...inputs(`${copy.type}-`))
  }
  return [
    { control: copy },
    { control: { type: 'text', key: `behind-${copy.type}`, field: 'text', title: '其后' } },
  ]
}

test.each([1366, 900, 390])(
  'containers that are lower than what they hold lie over nothing, %i px wide',
  async (width) => {
    const { rules } = catalogues.form.kind
    const containers = offered.form.dropped.filter(({ type = '' }) => rules[type] && type !== 'btngroup')
    const cases = containers.flatMap((control) => filled(control, '50px'))
    const { told, blank } = await drawn('form', cases, width)
    expect([told, [...blank]]).toEqual([[], []])
  },
)

test('a script that fails is told by the name of its control, and all else is drawn', async () => {
  const { dropped, panel } = offered.form
  const cases = dropped.map((control) => {
    const scripts = eventsOf(control, panel).map(({ key }) => [key, 'throw new Error("fails")'])
    return { control: { ...control, ...Object.fromEntries(scripts) } as ControlDescriptor }
  })
  const told = await toldBy('form', cases)
  const failures = told.filter((text) => text.includes('fails'))
  expect(failures.length).toBeGreaterThan(5)
  expect(failures.filter((text) => !/\[[^\]]+\]/.test(text))).toEqual([])
  expect(told.filter((text) => !failures.includes(text))).toEqual(pages.form.told)
})
