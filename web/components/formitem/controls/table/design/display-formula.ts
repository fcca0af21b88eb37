import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { formulaFault } from '@/components/shared/formula/fault'
import { textOf } from '@/lib/format/text'
import ColumnFormula from './ColumnFormula.vue'

/** Edits what a formula column shows. The formula names the bound columns by their titles. */
export function showFormula(column: Target, panel: Panel): void {
  column.displayFormula ??= ''
  const columns = (panel.config.cols ?? []) as Target[]
  const fields = columns
    .filter(({ coltype }) => !coltype)
    .map(({ field, label }) => ({ field: textOf(field), title: textOf(label) }))
  panel.openEntry({
    title: '公式编写(通过return 返回结果)',
    width: '850px',
    entry: {
      value: column.displayFormula,
      readOnly: false,
      para: [],
      fields: [{ modulecode: 'col', modulename: '数据列', fields }],
      scriptdata: '',
    },
    component: ColumnFormula,
    growing: true,
    fault: formulaFault,
    keep: ({ value }) => panel.edit(column, 'displayFormula', value),
  })
}
