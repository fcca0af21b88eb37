// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "disableJavaScriptFileLoading": true, "disableCSSFileLoading": true, "handleDisabledFileLoadingAsSuccess": true } }
import '@/lib/test-page'
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, type Component } from 'vue'
import { childLists, type ControlDescriptor } from '@common/design'
import { inputKinds } from '@common/fields/input-kinds'
import type { DataModelEntry } from '@common/wire/data-model'
import { editorOf } from '@/components/designer/panel/rows'
import FormItem from '@/components/formitem/FormItem.vue'
import { provideRenderers, type Renderers } from '@/components/formitem/renderers'
import { provideHost, type Host } from '@/components/host'
import { formHost } from '@/components/host/testing'
import { copyObject, textOf } from '@/lib/format/text'
import { catalogues, dropAll } from '../catalogue/designers'
import { bind, settingsOf, type Setting } from '../catalogue/settings'

vi.mock('@/lib/messages')
// Nobody answers.
vi.mock('@/lib/request/transport', async (original) => ({
  ...(await original<object>()),
  // The promise never settles, so controls are drawn as they look while they wait, and no late
  // answer changes a drawing.
  transport: () => new Promise(() => undefined),
}))
vi.stubGlobal('fetch', () => new Promise(() => undefined))

/**
 * Serves as rows in the record and as remote data, and its first rows also give the columns of the
 * data sets. The settings in `conditions` refer to these names.
 */
const lists = {
  gantt_tasks: [
    { id: '1', parent: '', name: 'red', begin: '2026-05-04', days: 12345.678, size: 'large', type: 'danger' },
    { id: '2', parent: '1', name: 'blue', begin: '2026-05-06', days: 3.5, size: 'normal', type: 'info' },
  ],
  carousel_news: [
    { company: 'a', picture: 'a.png', text: '甲' },
    { company: 'b', picture: 'b.png', text: '乙' },
  ],
  orders: [{ ccustomername: '甲' }, { ccustomername: '乙' }],
}

/** What stands in the record, where that is no text. */
const values: Record<string, unknown> = {
  ...{ number: 1234.5, rate: 3, slider: 20, progress: 40, checkbox: 1, switch: 1 },
  ...{ radiogroup: 'Option 1', step: 'red' },
  ...{ date: '2026/05/04', datetime: '2026/05/04 08:07:30', time: '08:07:30' },
}
/**
 * Gives a field to each kind of input and to some other types, named after the type: `number`
 * becomes `number_filled`, which `conditions` uses.
 */
const fields = [...Object.keys(inputKinds), 'label', 'image', 'progress', 'qrcode', 'step', 'tag'].map(
  (type) => ({ type, title: type, field: `${type}_filled` }),
)
/**
 * A field gets the value listed for its type, such as 1234.5 for `number_filled`, and else a plain
 * text, so none of them is empty.
 */
const record = {
  ...Object.fromEntries(fields.map(({ type, field }) => [field, values[type] ?? '甲'])),
  ...{ ddate: values.date, time: values.time, datetime: values.datetime },
}
const dataSets: DataModelEntry[] = [
  {
    ...{ modeltype: 'datamodel', modelcode: 'gallery', voucherno: 'gallery' },
    list: [{ bhead: '1', modelcode: 'gallery', fields }],
  },
  ...Object.entries(lists).map(([modelcode, [row = {}]]): DataModelEntry => {
    // The columns are read off the first row: `carousel_news` gets `company`, `picture` and
    // `text`. A list without rows would have no columns.
    const cols = Object.keys(row).map((field) => ({ field, label: field }))
    return { modeltype: 'userdef', modelcode, list: [{ fields: [{ type: 'table', cols }] }] }
  }),
]

/** What some settings need beside them to be seen. */
const conditions: Record<string, readonly object[]> = {
  button: [{ showbadge: 1, badgefield: 'number_filled' }],
  tag: [{ showbadge: 1, badgefield: 'number_filled' }],
  container: ['ud', 'lr', 'rl'].map((layout) => ({
    ...{ layout, header: { visible: true }, aside: { visible: true, title: '甲' } },
  })),
  view: [{ mobiledistypepc: '', mobiledistype: '', flex: true }],
  layout: [{ topborder: true, leftborder: true }],
  card: [{ title: '甲', btnshap: 'button', btns: [{ name: 'a', label: '甲' }] }],
  divider: [{ options: { label: '甲' } }],
  radiogroup: [{ isfilter: false }],
  number: [{ field: 'number_filled', isfilter: false }],
  tabpanel: [{ cols: ['甲', '乙'].map((label) => ({ label, name: label })) }],
  label: [
    { isbind: true, datasource: 'gantt_tasks', field: 'name' },
    { options: { displaytext: '{v}' } },
    { options: { formatter: 'custome', enumarr: [{ code: '甲', name: '乙' }] } },
  ],
  zolvaboxmenu: [
    { options: { bremote: true, datasource: 'gantt_tasks', labelfield: 'name', iconfield: 'id' } },
  ],
  image: [{ options: { imgurl: 'a.png' } }],
  pdfview: [{ url: 'a.pdf' }],
  usertmp: [{ options: { temp: '<b>{{ a }}</b>' } }],
  flowurgent: [{ display: 'inline-block' }],
  step: [
    {
      field: 'step_filled',
      options: { bremote: true, datasource: 'gantt_tasks', titlefield: 'name', desfield: 'name' },
    },
  ],
  checkboxgroup: [
    { options: { options: [{ value: '甲', label: '甲' }] } },
    { options: { bremote: true, datasource: 'gantt_tasks', labelname: 'name', valuename: 'id' } },
  ],
  decoration: [{ displaytype: 7, isbind: true, datasource: 'gantt_tasks', field: 'name' }],
  percentguage: [{ isbind: false, numtext: '40' }],
  circle: [{ isbind: true, datasource: 'gantt_tasks', numfield: 'days', field: 'name' }],
}

/** Drawn by libraries and programs that need a browser. `charts` has a test of its own. */
const inBrowsers =
  /^(chart-|map|amap|calendar|gantt|orgrelation|coder|video|office|wpsdoc|richtext|clock$|timer$|percent$)/

/** Settings that show later, or elsewhere. The pages read them all. */
const later: Record<string, readonly RegExp[]> = {
  'when somebody presses, opens or types something': [
    /^(button|link) (clickwarn|warnmsg|filterpanel|btnfun|newrowcount)$/,
    /^dropdownbtn (bremote|datasource|cmdfield|namefield|btns)$/,
    /^(searchbutton|quickfilter) (nocache|onlydisplay|filterpanel|gridconfig)$/,
    /^refer options\./,
    /^select options\.(options|datasource|labelname|valuename|bcreate|remotesearch)$/,
    /^cascader options\.(valuename|childrenname|collapse)$/,
    /^cascader field$/,
    /^(collapse accordion|menu options\.unique)$/,
    /^tree options\./,
    /^(tabpanel tabclickautosize|router anim|carousel options\.(arrow|loop))/,
    /^(text regex|number options\.(max|min|step)|(checkbox|switch) options\.falseval)$/,
    /^(rate|label|color) options\.required$/,
    / options\.defaultValue$/,
    /^(container asidecss1|view (drawwidth|wintitle|notautohidden|dockheight)|esign sign)/,
  ],
  'with time': [
    / (options\.)?(autorefresh|seconds)$/,
    /^carousel options\.(autoplay|interval)$/,
    /^(scroll.*|ring|marquee|decoration) (waittime|carousel|activetimegap|scroll|dur|reverse)/,
  ],
  'when the server has answered, or in what it is asked': [
    /^(upload|tagdata|comment|support|viewcount|mystore|login|imgmenu|cardmenu|transfer) /,
  ],
  'where things have a size': [/^(table card|license options\.width|border (borderpadding|reverse))/],
  'with more rows than a page holds, and on cards without rows': [/^card (pagesize|pagealign|collapsed)$/],
  'in the list of controls of designers': [/^(carousel|step|divider|zolvaboxmenu) title$/],
  'nowhere, as the panel says': [/^capsule showvalue$/],
}

/** What people get to see of a control on a page of its own. */
async function drawn(config: ControlDescriptor, renderers: Renderers, isPhone: boolean): Promise<string> {
  // The width belongs to the document that all drawings share, so one drawing must be finished
  // before the next begins.
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(isPhone ? 390 : 1366)
  // Copies, so that a control that writes to its data can't influence the next drawing.
  const data = copyObject({ ...record, ...lists }) as object as Host['data']
  const remotedata = copyObject(lists)
  const host = formHost({ data, remotedata, tbrefs: {}, ismobile: isPhone, haveflow: true })
  const control = renderers.find(config.type)
  // What a control loads beforehand has to be there before it is mounted, or the drawing might
  // show an unfinished state.
  await Promise.all([control.component?.preload?.(), control.preload?.(config, host)])
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp({
    setup() {
      provideHost(host)
      provideRenderers(renderers)
      return () => h(FormItem as Component, { config, formdata: host.data, remotedata, filterdata: {} })
    },
  })
  app.config.warnHandler = () => undefined
  // What a control lacks here is as much of its look as all else.
  const faults = new Set<string>()
  // Errors become part of the result instead of stopping the test. The set keeps one of each text,
  // so how often an error comes makes no difference.
  app.config.errorHandler = (error) => void faults.add(String(error))
  app.mount(page)
  // Some parts come on first use.
  await vi.dynamicImportSettled()
  await nextTick()
  // A turn of the timers lets promises that are already settled run their callbacks, which the
  // tick before may not have covered.
  await new Promise((done) => setTimeout(done))
  // What is entered or ticked are properties of the element and needn't stand in its markup, so
  // they are read separately.
  const entered = [...page.querySelectorAll('input, textarea')].map((input) =>
    ['value', 'checked'].map((name) => String(Reflect.get(input, name))),
  )
  // Numbered ids go up from drawing to drawing. Without this, `el-id-1024-3` and `el-id-1024-4`
  // would make two equal drawings differ.
  const markup = page.innerHTML.replace(/(v|el-id)-[\d-]+/g, '')
  // Comes after the reading, and keeps one drawing from leaving anything on the page for the next.
  app.unmount()
  page.remove()
  return [markup, ...entered, ...faults].join('\n')
}

/** Something to be seen in each place for controls. */
function fill(control: ControlDescriptor): void {
  const type = control.type === 'btngroup' ? 'button' : 'text'
  const child = { type, key: 'within', field: 'text', title: '甲', text: '甲' }
  // Parts without a type of their own, such as columns, get the child as their content, and an
  // empty list gets the child itself. Parts that have a type stay as they are.
  for (const list of childLists(control)) {
    for (const part of list) if (!part.type) part.items = [child]
    if (!list.length) list.push(child)
  }
}

/** The settings of a control that can be changed without any difference on the page. */
async function idleSettings(settings: readonly Setting[], renderers: Renderers): Promise<Setting[]> {
  // Several settings may share a start, and the set has it filled once. This must be done before
  // the first look, so that both sides of a comparison have the same content.
  for (const start of new Set(settings.flatMap(({ starts }) => starts))) fill(start)
  // Drawing is slow, and a start is compared with many changes of itself. The key is the control
  // as JSON with the kind of screen, so equal controls are drawn once.
  const known = new Map<string, Promise<string>>()
  const look = (control: ControlDescriptor, isPhone: boolean) => {
    const key = JSON.stringify([control, isPhone])
    // The promise is kept, not its result. The control is copied, so that drawing can't alter the
    // start that later changes are made from.
    const made = known.get(key) ?? drawn(copyObject(control), renderers, isPhone)
    known.set(key, made)
    return made
  }
  async function shows({ starts, row, change }: Setting): Promise<boolean> {
    // Where a setting offers choices, up to 14 of them are tried, since some may look like the
    // start. Others get one change.
    const rounds = ['buttons', 'select'].includes(editorOf(row).kind) ? 14 : 1
    // The wide screen goes first with all rounds, the phone follows with round 0 alone. The first
    // difference ends the search, so a setting that works costs little.
    for (const isPhone of [false, true])
      for (const start of starts)
        for (let round = 0; round < (isPhone ? 1 : rounds); round++)
          if ((await look(start, isPhone)) !== (await look(change(start, round), isPhone))) return true
    return false
  }
  const idle: Setting[] = []
  // A setting without starts has nothing to be compared and is passed over, not reported. The
  // looks are awaited in turn, as `drawn` needs.
  for (const setting of settings) if (setting.starts.length && !(await shows(setting))) idle.push(setting)
  return idle
}

/** The code of the pages, without that of designers. */
const code = readdirSync('web/components', { recursive: true, encoding: 'utf8' })
  .filter((path) => /(?<!test)\.(ts|vue)$/.test(path) && !/design|controlset|Preview|testing/.test(path))
  .map((path) => readFileSync(`web/components/${path}`, 'utf8'))
  .join('\n')
/**
 * Looks for the last part of the path as a whole word: `options.max` asks for `max`. That shows
 * that the word occurs, not that this control reads it.
 */
const isRead = (path: string) => new RegExp(`\\b${path.split('.').at(-1) ?? ''}\\b`).test(code)

/**
 * Filled by the three tests below and read by the last one, which therefore has to run after them
 * in the same run.
 */
const used = new Set<RegExp>()

test.each(['form', 'portal', 'screen'] as const)(
  'each setting of the controls of a %s does something',
  async (name) => {
    vi.spyOn(window, 'open').mockReturnValue(null)
    const { panel, kind } = catalogues[name]
    const { designer, dropped } = dropAll(catalogues[name], dataSets)
    const idle: string[] = []
    for (const control of dropped) {
      const type = textOf(control.type)
      // Leaves out what can't be drawn here, and types for which the renderers have no component.
      if (inBrowsers.test(type) || !kind.renderers.find(type).component) continue
      // Comes before the settings are gathered, so that these start from a control that already
      // has its data.
      bind(control, panel, designer)
      const settings = settingsOf(control, panel, designer, conditions[type])
      for (const { row } of await idleSettings(settings, kind.renderers)) {
        const path = row.path ?? ''
        const reason = Object.values(later)
          .flat()
          .find((words) => words.test(`${type} ${path}`))
        // Noted even if the setting is reported on the next line: the pattern has matched
        // something and so isn't superfluous.
        if (reason) used.add(reason)
        // A pattern excuses a setting only as long as its name occurs in the code of the pages.
        // `button clickwarn` would be reported again once nothing there mentions `clickwarn`.
        if (!reason || !isRead(path)) idle.push(`${type}: ${row.label ?? ''} (${path})`)
      }
    }
    expect(idle).toEqual([])
  },
)

// Keeps the exceptions short: a pattern has to go when its settings show a difference after all or
// no longer exist.
test('no setting is left out for nothing', () => {
  expect(
    Object.values(later)
      .flat()
      .filter((words) => !used.has(words)),
  ).toEqual([])
})
