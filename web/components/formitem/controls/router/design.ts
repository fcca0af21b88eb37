/*
 * Describes the router control to the designer. Forms get the whole list of rows, while portal
 * pages pick theirs out of it by path. A row added to the list therefore shows up in forms at
 * once, but on portal pages only when its path is named there too; the height is one that they
 * leave out.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, rowsAt } from '@/components/designer/panel/common-rows'
import { on } from '@/components/designer/panel/conditions'
import { buttons, list, number, onOff, type PanelRow } from '@/components/designer/panel/rows'
import RouterPreview from './RouterPreview.vue'

/**
 * The switches rule the rows after them: the way of changing pages needs the animation on, and the
 * play list and its interval need automatic play.
 */
const rows: readonly PanelRow[] = [
  fixedName,
  { label: '默认路由', path: 'path' },
  { label: '高度', path: 'height', placeholder: '默认100%' },
  { label: '切换动画', path: 'animition', editor: onOff() },
  {
    label: '切换方式',
    path: 'animitype',
    editor: buttons(['lr', '左右'], ['io', '析出'], ['', '无']),
    when: on('animition'),
  },
  { label: '自动播放', path: 'autodisplay', editor: onOff() },
  {
    label: '播放列表',
    path: 'displayitems',
    editor: list({
      inputs: [{ path: 'path', placeholder: '路由地址' }],
      add: { text: '添加项', entry: () => ({ path: '' }) },
    }),
    when: on('autodisplay'),
  },
  { label: '间隔时长（秒）', path: 'second', editor: number(), when: on('autodisplay') },
]

export const router = defineDesign({
  type: 'router',
  defaults: {
    title: '路由',
    icon: 'icon iconfont qelu-common-fenxiang',
    displayitems: [],
    second: 10,
  },
  preview: { component: RouterPreview },
  rows: {
    form: rows,
    portal: rowsAt(rows, 'name', 'path', 'animition', 'animitype', 'autodisplay', 'displayitems', 'second'),
  },
})
