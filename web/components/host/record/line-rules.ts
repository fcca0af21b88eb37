import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { isClosedToApprover, stepRules } from '../approval/step-rules'
import { keyFieldOf, lineInputsOf } from '../bodies'
import { formFault } from '../field-rules'
import type { BodyRow, Host, Row } from '../host'
import { hiddenInLines, inputsOnPage } from '../on-page'
import type { SavedBody } from './request'

/** An approver is asked for nothing that the step keeps closed. A new line has to be whole, whoever adds it. */
export function isAsked(host: Host, field: string, body: string, row: BodyRow): boolean {
  const keyField = keyFieldOf(host.bodyitems[body]?.items ?? {})
  return isBlank(row[keyField]) || !isClosedToApprover(host, field, body)
}

/** Whether an input that stands in each line of a body has to be filled in this one. */
export function isRequiredInLine(
  host: Host,
  { field = '', options }: ControlDescriptor,
  body: string,
  row: Row,
): boolean {
  const byStep = host.isapproving && stepRules(host, body).require?.includes(field)
  return Boolean(byStep) || (isOn(options?.required) && isAsked(host, field, body, row))
}

interface LineFault {
  row: Row
  place: number
  input: ControlDescriptor
  /** Otherwise it has the wrong form. */
  isEmpty: boolean
}

/** What the inputs that stand in each line say of those that a save would send: as with the cells of a grid. */
export function* lineFaults(host: Host, { name, rows }: SavedBody): Generator<LineFault> {
  const inputs = inputsOnPage(host, lineInputsOf(host, name))
  if (!inputs.length) return
  const isHidden = hiddenInLines(host)
  for (const { row, place } of rows) {
    for (const input of inputs) {
      const { field = '' } = input
      if (isHidden(row, input)) continue
      const isEmpty = isBlank(row[field]) && isRequiredInLine(host, input, name, row)
      if (isEmpty || (isAsked(host, field, name, row) && formFault(input, row[field])))
        yield { row, place, input, isEmpty }
    }
  }
}
