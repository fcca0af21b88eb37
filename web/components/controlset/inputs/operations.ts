import { isBlank } from '@common/blank'
import { valueAt } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import { select, type Editor, type RowAction, type Target } from '@/components/designer/panel/rows'

/** The fields to choose from are others now. */
export function emptyField(target: Target, panel: Panel): void {
  panel.edit(target, 'field', '')
}

/** Both ends of a switch are named or none is, and its default is one of them. */
export const setCkValue =
  (changed: string) =>
  (target: Target, panel: Panel): void => {
    if (!isBlank(valueAt(target, changed))) return panel.edit(target, 'options.defaultValue', '')
    panel.edit(target, 'options.trueval', '')
    panel.edit(target, 'options.falseval', '')
    panel.edit(target, 'options.defaultValue', false)
  }

/** The bound field, which can be taken away again. */
export const fieldOrNone: Editor = select(
  (_target, { headFields }) => [
    ...headFields.map(({ field, title }) => [field, `${title ?? ''}(${field ?? ''})`] as const),
    ['', ''],
  ],
  { free: true },
)

export const pickReferForm: RowAction = {
  text: '参照窗体选择',
  icon: 'el-icon-search',
  run(target, panel) {
    panel.openReferFormList((target.options ??= {}) as Target)
  },
}
