import { freeNumber } from '@common/control-names'
import { recordsIn } from '@common/design'
import type { Panel } from '@/components/designer/panel/panel'
import { list, type ListEditor, type PanelRow, type Target } from '@/components/designer/panel/rows'

const inputs: readonly PanelRow[] = [
  { path: 'code', placeholder: '编号' },
  { path: 'title', placeholder: '标题' },
  { path: 'icon', placeholder: '图标' },
]

/** Scripts know an item by its code, on whichever level it stands. */
export function newItem(code: string, { length }: readonly unknown[], menu: readonly Target[]): Target {
  const items = [...menu, ...menu.flatMap(({ options }) => recordsIn<Target>(options))]
  const codes = new Set(items.map((item) => item.code))
  const number = freeNumber(length, (each) => codes.has(`${code}${each}`))
  return { code: `${code}${number}`, title: `菜单${length + 1}`, icon: '' }
}

/** Items move between the levels of a menu, of which there are two. */
const items: ListEditor = {
  inputs,
  group: 'menu',
  add: { text: '添加菜单', entry: (list) => newItem('menu', list, list) },
  buttons: [
    {
      text: '添加子菜单',
      icon: 'el-icon-plus',
      run(item, _index, menu, panel) {
        const children = Array.isArray(item.options) ? (item.options as Target[]) : []
        panel.edit(item, 'options', [...children, newItem('submenu', children, menu)])
      },
    },
  ],
  children: {
    path: 'options',
    list: { inputs, group: 'menu' },
    when: ({ options }) => Array.isArray(options) && options.length > 0,
  },
}

/** Edits the items of a menu in place. */
export function openMenuItems(menu: Target, panel: Panel): void {
  panel.openEntry({
    title: '菜单项目设定',
    width: '600px',
    entry: menu,
    rows: [{ path: 'options.options', editor: list(items) }],
  })
}
