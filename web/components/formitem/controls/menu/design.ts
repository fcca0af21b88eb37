/*
 * Sets out what can be configured on a menu in forms and on portal pages. Portal pages pick most
 * of their rows from the form's list by path, so a change to such a row reaches both. The items
 * themselves are edited in a dialog of their own, behind the button of itemsRow.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, mobileHidden, nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import {
  action,
  buttons,
  colour,
  number,
  onOff,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'
import { openMenuItems } from './design/items'

const itemsRow: PanelRow = { editor: action('添加菜单', openMenuItems) }

const rows: readonly PanelRow[] = [
  nameRow,
  { label: '宽度', path: 'options.width', placeholder: '默认100%' },
  mobileHidden,
  { label: '菜单的背景色', path: 'options.bgcolor', editor: colour() },
  { label: '菜单的文字颜色', path: 'options.fontcolor', editor: colour() },
  { label: '激活菜单的文字颜色', path: 'options.activecolor', editor: colour() },
  {
    label: '菜单显示模式',
    path: 'options.mode',
    editor: buttons(['horizontal', '横向'], ['vertical', '纵向']),
  },
  { label: '单菜单展开', path: 'options.unique', editor: onOff() },
  { label: '收起显示', path: 'options.collapse', editor: onOff() },
  {
    label: '当前菜单序号',
    path: 'defindex',
    note: '从0开始，默认第二个菜单填写1,默认第一级第一个子菜单填写00',
  },
  itemsRow,
]

/**
 * The row for defindex is written anew because it differs: here it is a number box, while forms
 * keep a text, as "00" for the first child of the first menu could not be told from 0 as a number.
 */
const portalRows: readonly PanelRow[] = [
  fixedName,
  ...rowsAt(
    rows,
    'mobilehidden',
    'options.bgcolor',
    'options.fontcolor',
    'options.activecolor',
    'options.mode',
    'options.unique',
    'options.collapse',
  ),
  {
    label: '当前菜单序号',
    path: 'defindex',
    editor: number(),
    note: '从0开始，默认第二个菜单填写1',
  },
  itemsRow,
]

const events: readonly EventRow[] = [{ key: 'clickevent', label: '点击事件', title: '菜单点击，参数item' }]

/**
 * The inner options list holds the menu's items, which openMenuItems edits under the path
 * options.options.
 */
const options = { mode: 'vertical', options: [] }

export const menu = defineDesign({
  type: 'menu',
  defaults: {
    title: '菜单导航',
    icon: 'icon iconfont qelu-common-shouye-xiangmushishi',
    options,
  },
  preview: { frame: 'none' },
  rows: { form: rows, portal: portalRows },
  events: { form: events, portal: events },
})
