/*
 * Describes the header's buttons in two tables keyed by header part: those that act at once, and
 * those that open a list to pick from. The tables hold no state; their functions take the frame
 * and read or call it at that moment, so one table serves any frame. Parts such as the search or
 * the menu bar have no entry in either, so a lookup may come back undefined.
 */
import type { Component } from 'vue'
import { say, typed } from '@common/sentence'
import {
  Bell,
  ChatDotRound,
  House,
  Monitor,
  OfficeBuilding,
  Refresh,
  Setting,
  User,
  FoldMenu,
  FontSize,
  MenuLines,
  Theme,
  UnfoldMenu,
} from '@/kit/icons'
import { getLang } from '@/lib/translation'
import type { Choice } from '@/components/shared/dropdown'
import type { Frame } from '../frame'
import { fontSizes, themes, type HeaderPart } from '../layout'

export interface IconCommand {
  name: string
  /**
   * A function, unlike the fixed icon of a pick command, because the icon may depend on the
   * frame's state, as that of the fold button does.
   */
  icon(frame: Frame): Component
  run(frame: Frame): void
  count?(frame: Frame): number
  isShown?(frame: Frame): boolean
}

/** Buttons that show an icon alone. */
export const iconCommands: Partial<Record<HeaderPart, IconCommand>> = {
  drawer: {
    name: '功能菜单',
    icon: () => MenuLines,
    run: (frame) => frame.showDrawer(!frame.drawerOpen),
  },
  toggle: {
    name: '折叠菜单',
    icon: ({ isCollapse }) => (isCollapse ? UnfoldMenu : FoldMenu),
    run: (frame) => frame.foldMenu(),
  },
  home: {
    name: '首页',
    icon: () => House,
    run: (frame) => frame.toHome(),
  },
  refresh: {
    name: '刷新当前功能',
    icon: () => Refresh,
    // The promise is dropped on purpose: run returns nothing, and the button doesn't wait for the
    // page.
    run: (frame) => void frame.refresh(),
  },
  settings: {
    name: '控制面板',
    icon: () => Setting,
    run: (frame) => frame.openTab({ ccode: '02', cname: '控制面板', cpage: '#settings?mcode=02' }),
  },
  messages: {
    name: '消息',
    icon: () => Bell,
    count: ({ msgcount }) => msgcount,
    run: (frame) => frame.showMsg(),
  },
  chat: {
    name: '即时通讯',
    icon: () => ChatDotRound,
    isShown: ({ chatVisible }) => chatVisible,
    run: (frame) => frame.openChat(),
  },
}

export interface PickCommand {
  name: string
  icon: Component
  choices(frame: Frame): Choice[]
  current?(frame: Frame): string | undefined
  pick(frame: Frame, value: string): void
  /** In which sense the names of its choices are meant. */
  context?: string
  /** The text on the button beside the icon. */
  label?(frame: Frame): string
  /**
   * Only the module choice sets this; there it calls openNav, apart from what picking an entry
   * does.
   */
  press?(frame: Frame): void
  /** Opens also under a resting mouse, as a wide list in columns. */
  wide?: boolean
}

/**
 * The values are the commands that doExit looks up in its own table. A new entry needs a command
 * under the same value there, or picking it does nothing.
 */
const userChoices = [
  { value: '1', label: '基本信息' },
  { value: '2', label: '修改密码' },
  { value: 'exit', label: '退出' },
]

/** Buttons that open a list to pick from. */
export const pickCommands: Partial<Record<HeaderPart, PickCommand>> = {
  moduleChoice: {
    name: '模块选择',
    icon: Monitor,
    wide: true,
    label: ({ navTitle }) => getLang(navTitle),
    choices: ({ navmenu }) =>
      navmenu.map(({ ccode, cname = '', icon }) => ({ value: ccode, label: cname, icon })),
    // The frame keeps the title of the open module, not its code, so the code is found by name. Of
    // two modules with the same name the first counts as current.
    current: ({ navmenu, navTitle }) => navmenu.find(({ cname }) => cname === navTitle)?.ccode,
    press: (frame) => frame.openNav(),
    pick(frame, code) {
      // The list hands back a code alone, while the frame needs the whole menu node. A code that
      // is no longer in the menu is ignored.
      const module = frame.navmenu.find(({ ccode }) => ccode === code)
      if (module) frame.openSubMenu1(module)
    },
  },
  company: {
    name: '切换组织',
    icon: OfficeBuilding,
    label: ({ loginInfo }) => getLang(loginInfo.corpName ?? ''),
    choices: ({ mycorp }) =>
      mycorp.map(({ ccorpcode, ccorpname }) => ({ value: ccorpcode, label: ccorpname })),
    // The mark is compared as text, so 1 and '1' both count. Without a marked company nothing is
    // current.
    current: ({ mycorp }) => mycorp.find(({ bck }) => String(bck) === '1')?.ccorpcode,
    pick: (frame, code) => void frame.saveMyCorp(code),
  },
  user: {
    name: '用户',
    icon: User,
    // A configured frame shows the bare login name, the standard one a greeting around it. Until
    // the login name is known, an empty text takes its place.
    label: ({ options, loginInfo }) =>
      options.config ? (loginInfo.loginName ?? '') : getLang(say`你好,${typed(loginInfo.loginName ?? '')}`),
    context: 'user',
    choices: () => userChoices,
    pick: (frame, command) => void frame.doExit(command),
  },
  theme: {
    name: '切换皮肤',
    icon: Theme,
    choices: () => themes,
    current: ({ theme }) => theme,
    pick: (frame, theme) => frame.setThem(theme),
  },
  fontSize: {
    name: '字体大小',
    icon: FontSize,
    choices: () => fontSizes,
    current: ({ displaySize }) => displaySize,
    pick: (frame, size) => void frame.setSize(size),
  },
}
