import { isOn } from '@common/design'
import type { FrameConfig } from './config'

export type HeaderPart =
  | 'drawer'
  | 'toggle'
  | 'moduleChoice'
  | 'moduleTitle'
  | 'moduleBar'
  | 'menuBar'
  | 'home'
  | 'navigation'
  | 'refresh'
  | 'search'
  | 'company'
  | 'user'
  | 'settings'
  | 'messages'
  | 'theme'
  | 'chat'
  | 'fontSize'

/** What the frame shows around its tabs. */
export interface FrameLayout {
  /** From left to right: behind the logo, and at the right end. */
  middle: HeaderPart[]
  right: HeaderPart[]
  sideMenu: boolean
  /** The side menu is folded by a button of its own instead of one in the header. */
  foldsItself: boolean
  /** The logo stands over the side menu and is as wide. */
  logoOverMenu: boolean
  smallLogo: boolean
}

interface Look extends Partial<Omit<FrameLayout, 'middle' | 'right'>> {
  middle: string
}

interface FrameKind {
  right: string
  themes: Record<string, Look>
  /** For themes that aren't in the table. */
  other: Look
}

const overMenu = { sideMenu: true, logoOverMenu: true }
const besideMenu = { sideMenu: true, foldsItself: true }

const standard: FrameKind = {
  right: 'company user settings messages theme chat fontSize',
  themes: {
    '': { middle: 'moduleChoice home refresh search' },
    blue: { middle: 'moduleChoice home refresh search' },
    dark: { middle: 'toggle moduleChoice home refresh search', ...overMenu },
    blue1: { middle: 'toggle home refresh search', ...overMenu },
    blue2: { middle: 'home moduleBar search', ...besideMenu },
  },
  other: { middle: 'moduleTitle' },
}

const configured: FrameKind = {
  right: 'chat theme messages user company',
  themes: {
    '': { middle: 'home refresh search' },
    blue: { middle: 'home navigation refresh search' },
    dark: { middle: 'menuBar', smallLogo: true },
    blue1: { middle: 'toggle home refresh search', ...overMenu },
    blue2: { middle: 'home moduleBar search', ...besideMenu, smallLogo: true },
  },
  other: { middle: 'menuBar' },
}

/** On a phone every theme has the whole menu in a drawer. */
const phone: FrameKind = {
  right: 'search messages user',
  themes: {},
  other: { middle: 'drawer', smallLogo: true },
}

/** Parts that a configured frame's record switches. */
const switches: Partial<Record<HeaderPart, (config: FrameConfig) => boolean>> = {
  home: ({ hidehomepage }) => !isOn(hidehomepage),
  search: ({ hidesearch }) => !isOn(hidesearch),
  messages: ({ hidemsg }) => !isOn(hidemsg),
  theme: ({ themesel }) => isOn(themesel),
  company: ({ corpsel }) => isOn(corpsel),
}

export function frameLayout(theme: string, config: FrameConfig | undefined, onPhone: boolean): FrameLayout {
  const kind = onPhone ? phone : config ? configured : standard
  const { middle, ...look } = kind.themes[theme] ?? kind.other
  const parts = (names: string) =>
    (names.split(' ') as HeaderPart[]).filter((part) => !config || (switches[part]?.(config) ?? true))
  return {
    sideMenu: false,
    foldsItself: false,
    logoOverMenu: false,
    smallLogo: false,
    ...look,
    middle: parts(middle),
    right: parts(kind.right),
  }
}

export const themes = [
  { value: 'dark', label: '冷酷黑' },
  { value: 'blue', label: '经典蓝' },
  { value: 'blue1', label: '清新蓝' },
  { value: 'blue2', label: '渐变蓝' },
]

export const fontSizes = [
  { value: 'zolva_standard', label: '标准' },
  { value: 'zolva_large', label: '较大' },
]
