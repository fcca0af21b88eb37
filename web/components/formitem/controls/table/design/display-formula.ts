/*
 * Opens a dialog on the formula of one column and writes the accepted text back through
 * `panel.edit`. The grid's bound columns become the fields on offer, each under its title, or
 * marked with `prechar` where the title is missing or shared. The text is kept as it was typed;
 * only the check works on what `withFields` makes of it.
 */
import type { GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { columnTitles } from '@/components/host/column-names'
import { formulaFault } from '@/components/shared/formula/fault'
import type { FormulaField } from '@/components/shared/formula/insertions'
import { withFields } from '@/components/zolvatable/core/value-formula'
import { textOf } from '@/lib/format/text'
import ColumnFormula from './ColumnFormula.vue'

/** Edits what a formula column shows. It names bound columns by their titles, and those that share one by their fields. */
export function showFormula(column: Target, panel: Panel): void {
  column.displayFormula ??= ''
  const columns = (panel.config.cols ?? []) as GridColumn[]
  const bound = columns.filter(holdsData)
  const titleOf = columnTitles(bound)
  const fields = bound.map((one): FormulaField => {
    const [field, title] = [textOf(one.field), textOf(one.label)]
    // Compares with all columns, not just the bound ones, so an unbound column can make a title
    // ambiguous too. Two columns titled `Price` with fields `a` and `b` both count as shared.
    const isShared = columns.some((other) => textOf(other.label) === title && other.field !== one.field)
    return title && !isShared ? { field, title } : { field, title: titleOf(one), prechar: 'item' }
  })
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
    fault: ({ value }) => formulaFault({ value: withFields(textOf(value), columns) }),
    keep: ({ value }) => panel.edit(column, 'displayFormula', value),
  })
}
