/*
 * Builds the list editor for the parts under `options.custom`, where parts of type `button` hold a
 * further list in `buttons`. Saving a part checks its own fields first, and a new one also against
 * the part names of the whole grid. Sub-buttons skip that dialog: they are appended with a
 * generated name and edited in place.
 */
import { freeNumber } from '@common/control-names'
import { columnKind } from '@common/fields/column-kinds'
import { isBlank } from '@common/blank'
import { textOf } from '@/lib/format/text'
import { dialogList, entriesAt } from '@/components/designer/panel/dialog-list'
import type { Panel } from '@/components/designer/panel/panel'
import type { ListEditor, PanelRow, Target } from '@/components/designer/panel/rows'

const partsOf = (column: Target) => entriesAt(column, 'options.custom')

function faultIn({ name, type, iconname }: Target): string | undefined {
  if (isBlank(name)) return '名称不能为空'
  return type === 'icon' && !textOf(iconname).trim() ? '图标css名称未填写' : undefined
}

/** The parts of the grid's custom columns. The column that is being edited counts as it is now, not as it is stored. */
function allParts(column: Target, { config }: Panel): Target[] {
  // The stored version of the edited column is left out by its key, because `column` already
  // stands for it. A column without a key cannot be matched and stays in.
  const others = ((config.cols ?? []) as Target[]).filter(
    (other) => columnKind(other).holds === 'parts' && (isBlank(other.key) || other.key !== column.key),
  )
  return [column, ...others].flatMap(partsOf)
}

function addSubTableColumnCustom(element: Target, parts: readonly Target[], panel: Panel): void {
  const buttonsOf = (part: Target) => (part.buttons ?? []) as Target[]
  const buttons = buttonsOf(element)
  // Names of parts and of their sub-buttons are pooled, so `subbtn2` is refused if either kind
  // already uses it.
  const names = new Set([...parts, ...parts.flatMap(buttonsOf)].map(({ name }) => name))
  const number = freeNumber(buttons.length, (each) => names.has(`subbtn${each}`))
  const added = { name: `subbtn${number}`, label: '', type: 'button' }
  panel.edit(element, 'buttons', [...buttons, added])
}

const isButton = ({ type }: Target) => type === 'button'
const question = '确定要删除按钮吗'

/** The parts of a custom column; those of buttons have a menu of further ones. */
export const elementList = (rows: (isNew: boolean) => readonly PanelRow[]): ListEditor => ({
  ...dialogList({
    path: 'options.custom',
    title: '自定义内容',
    width: '890px',
    shown: 'name',
    add: '添加新项',
    fresh: () => ({
      type: 'button',
      label: '按钮',
      csstype: 'primary',
      size: 'medium',
      name: 'button1',
      key: Date.now(),
    }),
    rows,
    // An existing part is itself among those compared, so the search for duplicates would report
    // its own name; hence it runs for new parts only.
    fault: (element, isNew, column, panel) =>
      faultIn(element) ??
      (isNew && allParts(column, panel).some(({ name }) => name === element.name) ? '名称有重复' : undefined),
  }),
  confirm: question,
  buttons: [
    {
      text: '添加子按钮',
      icon: 'el-icon-box',
      when: isButton,
      run: (element, _index, parts, panel) => addSubTableColumnCustom(element, parts, panel),
    },
  ],
  children: {
    path: 'buttons',
    when: isButton,
    list: {
      inputs: [
        { path: 'name', editor: { kind: 'text' }, placeholder: '按钮ID' },
        { path: 'label', editor: { kind: 'text' }, placeholder: '按钮名称' },
      ],
      confirm: question,
    },
  },
})
