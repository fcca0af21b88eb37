import type { MenuNode } from '@common/wire/frame'
import type { FrameHost, TabEntry } from '@/lib/frame-host'
import { toast } from '@/lib/messages'
import { setBodyClass } from '@/lib/page'
import { store } from '@/lib/store'
import type { FrameFeature, Navigation } from './frame'

type SideEntries = Partial<Pick<Navigation, 'menuitems' | 'menucode' | 'navTitle'>>

/** Menus, themes, and what the browser remembers of them. */
export const navigation: FrameFeature<Navigation & Pick<FrameHost, 'lockPos' | 'closepop'>> = (frame) => {
  /** The side menu's entries, by the rules of this frame. */
  const sideEntries = (starting: boolean): SideEntries =>
    frame.options.config
      ? configuredEntries(frame.menu, frame.theme, starting)
      : standardEntries(frame.menu, frame.theme, store.get('sys_navmenucode'))

  const itemsOf = (module: MenuNode) => frame.menu.find(({ ccode }) => ccode === module.ccode)?.items ?? []

  return {
    menu: [],
    navmenu: [],
    menuitems: [],
    menucode: '',
    navTitle: '模块选择',
    menucount: 6,
    navigatetype: 'pop',
    navigationOpen: false,
    leftWidth: frame.options.config ? '230px' : '250px',
    resizing: false,
    isCollapse: false,
    drawerOpen: false,
    theme: '',

    readChoices() {
      const { themeKey, firstTheme } = frame.options
      frame.menucount = modulesShown(screen.width)
      frame.displaySize = store.get('zolva_fontsize') || frame.displaySize
      frame.leftWidth = store.get('sys_menuwidth') || frame.leftWidth
      frame.theme = store.get(themeKey) || firstTheme()
      if (!store.get('sys_menulock')) store.set('sys_menulock', 'lock')
      frame.navigatetype = store.get('sys_menulock') === 'lock' ? 'lock' : 'pop'
    },

    setThem(theme) {
      frame.theme = theme
      setBodyClass(theme)
      Object.assign(frame, sideEntries(false))
      // Pages in the tabs hear only of a change, and another window may have stored the same theme before.
      store.set(frame.options.themeKey, '')
      store.set(frame.options.themeKey, theme)
    },

    takeMenu(entries, frequent) {
      const group = { ccode: 'myfavorite', cname: '常用功能', icon: 'el-icon-star-off', items: frequent }
      frame.menu = frequent.length > 0 ? [group, ...entries] : entries
      frame.navmenu = frame.menu.filter(isModule)
      Object.assign(frame, sideEntries(true))
    },

    openSubMenu(module) {
      frame.menuitems = frame.theme === 'blue2' ? itemsOf(module) : []
    },

    openSubMenu1(module) {
      store.set('sys_navmenucode', module.ccode)
      frame.navTitle = module.cname ?? ''
      if (['blue2', 'blue1', 'dark'].includes(frame.theme)) {
        frame.menuitems = itemsOf(module)
        return
      }
      frame.menuitems = []
      frame.menucode = module.ccode
      frame.openTab(frame.options.navigationTab())
    },

    openNav() {
      if (frame.theme === 'blue' && frame.menucode) frame.openTab(frame.options.navigationTab())
    },

    setAsideWidth(phase, width) {
      frame.resizing = phase === 'move'
      if (phase !== 'end') return
      frame.leftWidth = width
      store.set('sys_menuwidth', width)
    },

    lockPos() {
      const locked = store.get('sys_menulock') === 'lock'
      frame.navigatetype = locked ? 'pop' : 'lock'
      store.set('sys_menulock', frame.navigatetype)
      toast.done(locked ? '取消固定完成' : '固定完成')
      if (locked) return 'pop'
      frame.openTab(frame.options.navigationTab())
      return ''
    },

    closepop() {
      frame.showNavigation(false)
    },

    foldMenu() {
      frame.isCollapse = !frame.isCollapse
    },

    showDrawer(open) {
      frame.drawerOpen = open
    },

    showNavigation(open) {
      frame.navigationOpen = open
    },
  }
}

/** How many modules a header has room for, by the width of the screen. */
export function modulesShown(width: number): number {
  const steps = [
    [1920, 9],
    [1600, 6],
    [1440, 5],
    [1366, 4],
  ] as const
  return steps.find(([least]) => width >= least)?.[1] ?? 3
}

/** Modules have codes of 4 characters; those of the platform itself stand one level below theirs. */
function isModule({ ccode, cparent }: MenuNode): boolean {
  return ccode.length === 4 || (cparent?.length === 4 && ccode.startsWith('5001'))
}

function standardEntries(menu: MenuNode[], theme: string, stored: string): SideEntries {
  if (theme === 'blue1') return { menuitems: menu }
  const [first] = menu
  if (!first) return {}
  const chosen = menu.find(({ ccode }) => ccode === stored)
  const { ccode: menucode, cname: navTitle = '' } = chosen ?? first
  if (!chosen) {
    const menuitems = menu.filter(({ ccode }) => ccode === first.ccode || ccode === '500100')
    return { menucode, navTitle, menuitems }
  }
  return { menucode, navTitle, ...(chosen.items?.length && { menuitems: chosen.items }) }
}

function configuredEntries(menu: MenuNode[], theme: string, starting: boolean): SideEntries {
  if (theme === 'blue2') return { menuitems: menu[0]?.items ?? [] }
  return starting || theme === 'blue1' ? { menuitems: menu } : {}
}

/** A function of the menu as tabs take it. */
export function functionTab(entry: MenuNode): TabEntry {
  return { ...entry, cname: entry.cname ?? '', cpage: entry.cpage ?? '' }
}

/** Codes on the way from the menu's top to a function, wherever it stands in the menu. */
export function pathsTo(code: string, menu: readonly MenuNode[]): Set<string> {
  const found = new Set<string>()
  for (const { ccode, items = [] } of menu) {
    const below = pathsTo(code, items)
    if (ccode !== code && below.size === 0) continue
    found.add(ccode)
    for (const each of below) found.add(each)
  }
  return found
}
