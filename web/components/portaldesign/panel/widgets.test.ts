// @vitest-environment happy-dom
import '@/lib/test-page'
import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { panelRows } from '@/components/controlset/panel-kind'
import { createPanel } from '@/components/designer/panel/create-panel'
import type { PanelRow, Target } from '@/components/designer/panel/rows'
import { portalPanel } from './portal-panel'

vi.mock('@/lib/messages')

function open(config: Target) {
  const { panel } = createPanel(() => config)
  const rows = panelRows(config, portalPanel)
  return { panel, rows, shown: rows.filter(({ when }) => when?.(config, panel) ?? true) }
}

const pathsOf = (rows: readonly PanelRow[]) => rows.map(({ path }) => path)

test.each<[type: string, settings: object, shown: string, hidden: string]>([
  ['zolvaboxmenu', {}, 'options.options', 'options.datasource'],
  ['zolvaboxmenu', { options: { bremote: true } }, 'colors', 'options.options'],
  ['zolvaboxmenu1', {}, 'colors', 'options.datasource'],
  ['qrcode', { frommasterdata: 1 }, 'options.size', 'field'],
  ['clock', {}, 'datecolor', 'name'],
  ['timer', {}, 'timecolor', 'datecolor'],
  ['card', { bgimg: ' ' }, 'btnshap', 'bgcover'],
  ['card', { bgimg: 'a.png', bgcover: 'custome' }, 'bgsize', 'usertemplate'],
  ['card', { istemplate: true }, 'usertemplate', 'btntype'],
  ['cardmenu', { containerbind: true }, 'menutitlefield', 'title'],
  ['view', { flex: true }, 'justify', 'mobilepos'],
  ['orgrelation', { layoutname: 'force' }, 'from', 'minwidth'],
  ['statistic', {}, 'options.iconfield', 'options.note'],
  ['datatext', {}, 'options.notefontsize', 'options.content'],
  ['cardblock', {}, 'options.icon', 'options.iconfield'],
])('%s with %j shows %s and not %s', (type, settings, shown, hidden) => {
  const paths = pathsOf(open({ type, ...settings }).shown)
  expect(paths).toContain(shown)
  expect(paths).not.toContain(hidden)
})

test('an inline block that was as wide as the page gets a width of its own', () => {
  const view = reactive<Target>({ type: 'view', display: 'inline-block', width: '100%' })
  const { panel, rows } = open(view)
  const display = rows.find(({ path }) => path === 'display')
  display?.afterEdit?.(view, panel)
  expect(view.width).toBe('200px')
  view.width = '50%'
  display?.afterEdit?.(view, panel)
  expect(view.width).toBe('50%')
})
