// @vitest-environment happy-dom
import '@/lib/test-page'
import { reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { MenuNode } from '@common/wire/frame'
import { store } from '@/lib/store'
import { configuredFrame } from './configured'
import type { Frame } from './frame'
import { modulesShown, navigation, pathsTo } from './navigation'
import { standardFrame } from './standard'

vi.mock('@/lib/messages')

const order = { ccode: '100101', cname: '订单', cpage: '#/show' }
const sales = { ccode: '1001', cname: '销售', items: [order] }
const stock = { ccode: '1002', cname: '库存', items: [{ ccode: '100201', cname: '入库' }] }
const platform = { ccode: '500100', cparent: '5001', cname: '平台', items: [] }
const menu: MenuNode[] = [sales, stock, platform]

const openTab = vi.fn()

beforeEach(() => {
  localStorage.clear()
  openTab.mockReset()
})

function frameWith(theme: string, options = standardFrame()): Frame {
  const frame = reactive({ options, openTab }) as unknown as Frame
  Object.assign(frame, navigation(frame), { theme })
  return frame
}

const shown = ({ menuitems }: Frame) => menuitems.map(({ ccode }) => ccode)

test('the side menu shows the chosen module, or the first one and the platform when it is gone', () => {
  store.set('sys_navmenucode', '1002')
  const frame = frameWith('dark')
  frame.takeMenu(menu, [])
  expect(shown(frame)).toEqual(['100201'])
  expect(frame.navTitle).toBe('库存')

  store.set('sys_navmenucode', '9999')
  frame.takeMenu(menu, [order])
  expect(shown(frame)).toEqual(['myfavorite', '500100'])
  expect(frame.navmenu.map(({ ccode }) => ccode)).toEqual(['1001', '1002', '500100'])

  frame.setThem('blue1')
  expect(shown(frame)).toEqual(['myfavorite', '1001', '1002', '500100'])
  expect(document.body.className).toBe('blue1')
  expect(store.get('zolva_theme')).toBe('blue1')
})

test('without a side menu a module opens as the navigation tab', () => {
  const frame = frameWith('blue')
  frame.takeMenu(menu, [])
  frame.openSubMenu1(stock)
  expect(shown(frame)).toEqual([])
  expect(frame.menucode).toBe('1002')
  expect(openTab).toHaveBeenCalledWith(expect.objectContaining({ ccode: 'bootmenu' }))
  expect(store.get('sys_navmenucode')).toBe('1002')
})

test('a configured frame keeps its entries when a theme without a side menu is picked', () => {
  const frame = frameWith('blue2', configuredFrame({}, false))
  frame.takeMenu(menu, [])
  expect(shown(frame)).toEqual(['100101'])
  frame.setThem('dark')
  expect(shown(frame)).toEqual(['100101'])
  frame.setThem('blue1')
  expect(shown(frame)).toEqual(['1001', '1002', '500100'])
  expect(store.get('zolva_theme_user')).toBe('blue1')
  expect(store.get('zolva_theme')).toBe('')
})

test('pinning the navigation opens its tab', () => {
  const frame = frameWith('blue')
  frame.readChoices()
  expect([store.get('sys_menulock'), frame.navigatetype]).toEqual(['lock', 'lock'])
  expect([frame.lockPos(), frame.navigatetype]).toEqual(['pop', 'pop'])
  expect(openTab).not.toHaveBeenCalled()
  expect([frame.lockPos(), frame.navigatetype]).toEqual(['', 'lock'])
  expect(openTab).toHaveBeenCalledOnce()
})

test('a function is marked wherever it stands in the menu', () => {
  const twice = [{ ccode: 'myfavorite', items: [order] }, ...menu]
  expect([...pathsTo('100101', twice)]).toEqual(['myfavorite', '100101', '1001'])
})

test.each([
  [1920, 9],
  [1440, 5],
  [1365, 3],
])('a screen of %i pixels has room for %i modules', (width, count) => {
  expect(modulesShown(width)).toBe(count)
})
