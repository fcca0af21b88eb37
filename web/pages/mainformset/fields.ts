/*
 * Describes the main frame's settings as data: which property of the configuration an entry edits,
 * under which label and with which kind of editor. The plain properties stand in one list, while
 * the two event scripts and the style sheet are kept apart with a title and a height for the code
 * editor.
 */
import { isOn } from '@common/design'
import type { FrameConfig } from '@/components/frame/config'

/** A property of the frame as its designer edits it. */
export interface Field {
  /**
   * Tied to the keys of FrameConfig, so a misspelt or removed property fails the type check.
   */
  name: keyof FrameConfig
  label: string
  /** Two sizes share a line. */
  kind: 'text' | 'size' | 'lines' | 'theme' | 'flag'
  placeholder?: string
  note?: string
  /**
   * Gets the whole configuration, since whether a field shows can depend on another property. A
   * field without it has no condition.
   */
  isHidden?: (config: FrameConfig) => boolean
}

const imageNote = 'zolva/img文件夹下'

/**
 * The order matters for sizes: width and height of a logo are neighbours, so that the pair can
 * share a line.
 */
export const fields: readonly Field[] = [
  { name: 'cssname', label: 'Css名称', kind: 'text' },
  { name: 'title', label: '标题', kind: 'text' },
  {
    name: 'titlestyle',
    label: '标题样式',
    kind: 'lines',
    note:
      '可使用变量 theme (皮肤名称:dark/blue/blue1/blue2) 1、表达式写法：theme=="blue2"?"color:red":"color:gray" ' +
      '2、直接写样式：color:red;font-size:18px',
  },
  { name: 'headerheight', label: '头部区域高度', kind: 'text', placeholder: '默认45px' },
  { name: 'theme', label: '显示风格', kind: 'theme' },
  {
    name: 'logomini',
    label: 'logo图标(小)(白底)',
    kind: 'text',
    placeholder: 'logo_index.png',
    note: imageNote,
  },
  { name: 'miniwidth', label: 'logo图标宽度(小)', kind: 'size', placeholder: '35px' },
  { name: 'miniheight', label: 'logo图标高度(小)', kind: 'size', placeholder: '35px' },
  { name: 'logo', label: 'logo图标(大)', kind: 'text', placeholder: 'logo_index.png', note: imageNote },
  { name: 'logowidth', label: 'logo图标宽度(大)', kind: 'size', placeholder: '110px' },
  { name: 'logoheight', label: 'logo图标高度(大)', kind: 'size', placeholder: '45px' },
  { name: 'themesel', label: '允许切换皮肤', kind: 'flag' },
  { name: 'corpsel', label: '允许切换组织', kind: 'flag' },
  { name: 'hidemsg', label: '隐藏消息图标', kind: 'flag' },
  { name: 'hidesearch', label: '隐藏功能搜索', kind: 'flag' },
  { name: 'hidehomepage', label: '隐藏首页图标', kind: 'flag' },
  { name: 'hidemywork', label: '隐藏事务处理菜单', kind: 'flag' },
  {
    name: 'homeurl',
    label: '首页地址',
    kind: 'text',
    // With the home page icon hidden, its address has no use and the field goes.
    isHidden: ({ hidehomepage }) => isOn(hidehomepage),
  },
  { name: 'loginurl', label: '登录路由地址', kind: 'text' },
]

/** Texts that are written in the code editor. */
export interface CodeField {
  /**
   * A narrow set of names, as these properties hold code and not short values.
   */
  name: 'loadevent' | 'exitevent' | 'css'
  label: string
  title: string
  height: number
}

export const events: readonly CodeField[] = [
  { name: 'loadevent', label: '加载后', title: '事件-加载后事件,参数:item', height: 500 },
  { name: 'exitevent', label: '退出后', title: '事件-退出后事件', height: 500 },
]

export const styleSheet: CodeField = { name: 'css', label: '窗体样式', title: '窗体样式', height: 400 }
