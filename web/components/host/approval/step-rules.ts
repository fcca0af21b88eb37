import { columnsByField, isOff, type ControlDescriptor } from '@common/design'
import type { FieldRules } from '@common/wire/approval'
import { editingGrids, lineInputsOf } from '../bodies'
import type { Host } from '../host'
import { inputsOnPage } from '../on-page'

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

/** Where the user finds a field on the page. */
export function shownControl(host: Host, field: string, body?: string): ControlDescriptor | undefined {
  const column = columnsByField((body && editingGrids(host, body)[0]?.cols) || [])[field]
  if (column) return isOff(column.visible) ? undefined : column
  const inputs = body === undefined ? undefined : lineInputsOf(host, body)
  return inputsOnPage(host, inputs).find((input) => input.field === field)
}

/** What the approver must fill in before a save. Fields that aren't on the page stop them only when they agree. */
export const demandedFields = (host: Host, body?: string): string[] =>
  (stepRules(host, body).require ?? []).filter((field) => shownControl(host, field, body))
