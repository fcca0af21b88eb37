import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import { isClosedToApprover, stepRules } from '../approval/step-rules'
import { keyFieldOf, lineInputsOf } from '../bodies'
import { formFault } from '../field-rules'
import type { BodyRow, FormHost, Host, Row } from '../host'
import { hiddenInLines, inputsOnPage } from '../on-page'
import { isSame } from './changes'
import type { SavedBody } from './request'

/** An approver is asked for nothing that the step keeps closed. A new line has to be whole, whoever adds it. */
export function isAsked(host: Host, field: string, body: string, row: BodyRow): boolean {
  const keyField = keyFieldOf(host.bodyitems[body]?.items ?? {})
  return isBlank(row[keyField]) || !isClosedToApprover(host, field, body)
}

interface AskedLine<Input> {
  row: BodyRow
  /** Among all rows, from 0. */
  place: number
  input: Input
}

/**
 * What a save asks of which line: everything of those that it sends, and of stored ones what a condition may show since a
 * field of the head has changed.
 */
export function* askedInLines<Input extends ControlDescriptor>(
  host: FormHost,
  { name, rows, all, isSent }: SavedBody,
  inputs: readonly Input[],
): Generator<AskedLine<Input>> {
  const { data, headitems, headbefore, bodyitems } = host
  const isChanged = (word: string) => word in headitems && !isSame(data[word], headbefore[word])
  const mayShow = ({ visibleformula }: Input) =>
    textOf(visibleformula)
      .split(/[^\p{L}\p{N}_$]+/u)
      .some(isChanged)
  const shown = isSent ? inputs.filter(mayShow) : []
  const sent = new Set(rows.map(({ row }) => toRaw(row)))
  const keyField = keyFieldOf(bodyitems[name]?.items ?? {})
  for (const [place, line] of all.entries()) {
    const row = toRaw(line)
    const asked = sent.has(row) ? inputs : isBlank(row[keyField]) ? [] : shown
    for (const input of asked) yield { row, place, input }
  }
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

interface LineFault extends AskedLine<ControlDescriptor> {
  /** Otherwise it has the wrong form. */
  isEmpty: boolean
}

/** What the inputs that stand in each line say of those that a save would send: as with the cells of a grid. */
export function* lineFaults(host: FormHost, body: SavedBody): Generator<LineFault> {
  const { name } = body
  const inputs = inputsOnPage(host, lineInputsOf(host, name))
  if (!inputs.length) return
  const isHidden = hiddenInLines(host)
  for (const { row, place, input } of askedInLines(host, body, inputs)) {
    const { field = '' } = input
    if (isHidden(row, input)) continue
    const isEmpty = isBlank(row[field]) && isRequiredInLine(host, input, name, row)
    if (isEmpty || (isAsked(host, field, name, row) && formFault(input, row[field])))
      yield { row, place, input, isEmpty }
  }
}
