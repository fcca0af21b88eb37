import { columnsByField, isOff, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { obstacleTo, type Obstacle } from '@common/flow/obstacles'
import type { FieldRules } from '@common/wire/approval'
import { editingGrids, lineInputsOf, shownGrid } from '../bodies'
import type { Host, Row } from '../host'
import { hiddenInLines, inputsOnPage, recordInputsOf } from '../on-page'

/** What the approver's step says of the fields of a body, or of the head. */
export function stepRules({ approvehead, apporvebodys }: Host, body: string | undefined): FieldRules {
  if (body === undefined) return approvehead ?? {}
  const name = body.toLowerCase()
  return apporvebodys?.find(({ bodyname }) => bodyname.toLowerCase() === name) ?? {}
}

/** The step keeps the field from the approver, who is not asked then for what the design requires. */
export function isClosedToApprover(host: Host, field: string, body?: string): boolean {
  const { editable = [], require = [] } = stepRules(host, body)
  return Boolean(host.isapproving) && !editable.includes(field) && !require.includes(field)
}

/** A field that the approver's step requires. */
export interface Demand {
  field: string
  /** What keeps the approver from filling it. */
  obstacle: Obstacle | undefined
  /**
   * Where the user finds it, in the head or in a row. The form may show it under a condition: where it doesn't, nobody is
   * asked for it.
   */
  controlIn(row: Row): ControlDescriptor | undefined
}

/** What the step requires of the head, or of each row of a body. Columns that the user alone has hidden come back for it. */
export function demandsOf(host: Host, body?: string): Demand[] {
  const { require = [], editable = [], hiddenfield = [] } = stepRules(host, body)
  if (!require.length) return []
  const grids = body === undefined ? [] : editingGrids(host, body)
  const inputs = body === undefined ? recordInputsOf(host) : lineInputsOf(host, body)
  const onPage = inputsOnPage(host, inputs)
  const isHiddenIn = body === undefined ? () => false : hiddenInLines(host)

  return require.map((field) => {
    const columns = grids.flatMap((grid) => {
      const drawn = shownGrid(host, grid)
      drawn?.showAgain(field)
      const column = columnsByField(grid.cols)[field]
      return column ? { column, isShown: drawn?.isColumnShown(column) ?? !isOff(column.visible) } : []
    })
    const designed = [...columns.map(({ column }) => column), ...inputs.filter((one) => one.field === field)]
    const right = { isEditable: editable.includes(field), isHidden: hiddenfield.includes(field) }
    const column = columns.find(({ isShown }) => isShown)?.column
    return {
      field,
      // Only the server knows whether the form fills what nobody can write.
      obstacle: obstacleTo(right, designed.map(fieldOf), () => true),
      controlIn: (row) => column ?? onPage.find((input) => input.field === field && !isHiddenIn(row, input)),
    }
  })
}

/** What the approver must fill in there before a save. What they can't fill stops them only when they agree. */
export const demandedIn = (demands: readonly Demand[], row: Row): string[] =>
  demands.flatMap(({ field, obstacle, controlIn }) => (!obstacle && controlIn(row) ? field : []))
