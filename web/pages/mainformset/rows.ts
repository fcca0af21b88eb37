/*
 * Describes the main frame's settings for the designer's property panel: each row binds a label to
 * a path in the configuration. A row without an editor leaves the choice to the panel; the others
 * name a text area, an on-off switch or a set of buttons. The theme buttons are built from the
 * frame's own list of themes, so a theme added there appears here too. The home address shows only
 * while hidehomepage is off.
 */
import { not, on } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  onOff,
  type Choice,
  type EventRow,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { themes } from '@/components/frame/layout'

/**
 * Shared by the rows of the small and the large logo, whose images are both named relative to this
 * folder.
 */
const imageNote = 'zolva/img文件夹下'

/** The properties of the main frame. */
export const frameRows: readonly PanelRow[] = [
  { label: 'Css名称', path: 'cssname' },
  { label: '标题', path: 'title' },
  {
    label: '标题样式',
    path: 'titlestyle',
    editor: area(),
    note:
      '可使用变量 theme (皮肤名称:dark/blue/blue1/blue2) 1、表达式写法：theme=="blue2"?"color:red":"color:gray"\n' +
      '2、直接写样式：color:red;font-size:18px',
  },
  { label: '头部区域高度', path: 'headerheight', placeholder: '默认45px' },
  {
    label: '显示风格',
    path: 'theme',
    editor: buttons(...themes.map(({ value, label }): Choice => [value, label])),
  },
  { label: 'logo图标(小)(白底)', path: 'logomini', placeholder: 'logo_index.png', note: imageNote },
  { label: 'logo图标宽度(小)', path: 'miniwidth', placeholder: '35px' },
  { label: 'logo图标高度(小)', path: 'miniheight', placeholder: '35px' },
  { label: 'logo图标(大)', path: 'logo', placeholder: 'logo_index.png', note: imageNote },
  { label: 'logo图标宽度(大)', path: 'logowidth', placeholder: '110px' },
  { label: 'logo图标高度(大)', path: 'logoheight', placeholder: '45px' },
  { label: '允许切换皮肤', path: 'themesel', editor: onOff() },
  { label: '允许切换组织', path: 'corpsel', editor: onOff() },
  { label: '隐藏消息图标', path: 'hidemsg', editor: onOff() },
  { label: '隐藏功能搜索', path: 'hidesearch', editor: onOff() },
  { label: '隐藏首页图标', path: 'hidehomepage', editor: onOff() },
  { label: '隐藏事务处理菜单', path: 'hidemywork', editor: onOff() },
  { label: '首页地址', path: 'homeurl', when: not(on('hidehomepage')) },
  { label: '登录路由地址', path: 'loginurl' },
]

/**
 * Shown with both scripts. The second part is in backticks only because the example itself
 * contains single quotes; nothing is inserted into it.
 */
const note =
  '脚本用 openTab 打开功能，需要功能编码(ccode)、名称(cname)和页面地址(cpage)，例如：\n' +
  `this.openTab({ ccode: 'order01', cname: '销售订单', cpage: '#/show?formid=...' })`

/** Its scripts. */
export const frameEvents: readonly EventRow[] = [
  { key: 'loadevent', label: '加载后', title: '加载后事件,参数:item', note },
  { key: 'exitevent', label: '退出后', title: '退出后事件', note },
]
