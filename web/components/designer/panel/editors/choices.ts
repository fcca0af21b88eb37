import { isBlank } from '@common/blank'
import type { Panel } from '../panel'
import type { Choice, Choices, Target } from '../rows'

export function choicesOf(choices: Choices, target: Target, panel: Panel): readonly Choice[] {
  const listed = typeof choices === 'function' ? choices(target, panel) : choices
  return listed.map((choice) => (typeof choice === 'string' ? [choice, choice] : choice))
}

/** The place of the choice that a stored value stands for; -1 for none. "1" and 1 are two values. */
export function chosenIndex(choices: readonly Choice[], value: unknown): number {
  const exact = choices.findIndex(([offered]) => offered === value || (offered ?? null) === (value ?? null))
  // What was never set acts as the empty text does.
  return exact < 0 && isBlank(value) ? choices.findIndex(([offered]) => isBlank(offered)) : exact
}
