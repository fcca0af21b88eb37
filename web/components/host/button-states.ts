import type { ControlDescriptor } from '@common/design'
import type { TaskSettings } from '@common/wire/approval'
import type { FormRecord, HostState, Row } from './host'

/** Buttons by their names, and whether they are to be locked. Later steps win. */
export type ButtonStep = [names: string[], disabled: boolean]

const lock = (...buttons: string[]): ButtonStep => [buttons.map(standardName), true]
const free = (...buttons: string[]): ButtonStep => [buttons.map(standardName), false]
const standardName = (button: string) => `button_${button}`
const plainName = (name: string) => name.replace(/^button_/, '')

/** A button answers to its own name, and to the standard name of what it does. */
export function answersTo({ name, btnfun }: ControlDescriptor, wanted: string): boolean {
  return name === wanted || (btnfun !== 'custom' && btnfun === plainName(wanted))
}

/** The name of the button that a command means: it may say the button's name or what it does. */
export function buttonMeant(buttons: readonly ControlDescriptor[], wanted: string): string | undefined {
  const plain = plainName(wanted)
  return buttons.find(
    ({ name = '', btnfun }) => btnfun === wanted || btnfun === plain || plainName(name) === wanted,
  )?.name
}

/** The designer's row for the button that was pressed last. */
export function rowOf(table: readonly Row[], name: string, meant?: string): Row | undefined {
  const isAlike = (value: unknown, other?: string) =>
    Boolean(other) && String(value ?? '').toLowerCase() === other?.toLowerCase()
  return table.find(
    (row) => row.name === name.toLowerCase() || isAlike(row.target, name) || isAlike(row.targetfun, meant),
  )
}

interface Situation extends Pick<HostState, 'vostate' | 'formlock' | 'voucherinfo'> {
  data: FormRecord
  approveset?: TaskSettings
  isapproving: boolean
}

/** What the record allows, whatever the designer decided. */
export function recordSteps(
  { vostate, formlock, voucherinfo, data, approveset, isapproving }: Situation,
  name: string,
): ButtonStep[] {
  const steps: ButtonStep[] = []
  if (vostate === 'browse') {
    steps.push(lock('commit', 'uncommit', 'very', 'unvery', 'edit', 'del', 'giveup', 'save'))
    if (data.keyid) steps.push(free('del', 'edit'))
    // A page of lists may copy their rows.
    else if (voucherinfo.voucherno) steps.push(lock('copy'))
  }
  if (!formlock || !data.keyid) {
    if (name === 'add' || name === 'edit') steps.push(lock('add', 'commit', 'uncommit', 'del', 'edit'))
    return steps
  }
  if ('cversion' in data) steps.push(...flowSteps(data.cstate))
  if (isapproving) steps.push(lock('add', 'uncommit', 'del'))
  if (approveset?.bwithdraw === '0') steps.push(lock('uncommit'))
  if (data.cvery) steps.push(lock('very', 'edit', 'del', 'giveup'), free('unvery'))
  else if ('cvery' in data && !flowStates.includes(String(data.cstate))) {
    steps.push(free('very'), lock('unvery'))
  }
  return steps
}

export const flowStates = ['提交', '审批中', '通过']

function flowSteps(state: unknown): ButtonStep[] {
  if (state === '审批中' || state === '提交')
    return [lock('commit', 'unvery', 'del', 'edit'), free('uncommit')]
  if (state === '通过') return [lock('commit', 'uncommit', 'del', 'edit')]
  return [free('commit', 'edit', 'del'), lock('uncommit', 'giveup')]
}
