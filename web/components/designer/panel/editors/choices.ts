import { isBlank } from '@common/blank'
import { getLang } from '@/lib/translation'
import type { Panel } from '../panel'
import type { Choice, Choices, Target } from '../rows'

/** What can be chosen, with its names in the user's language. */
export function editorChoices(choices: Choices, target: Target, panel: Panel): readonly Choice[] {
  const listed = typeof choices === 'function' ? choices(target, panel) : choices
  return listed.map((choice) => {
    const [value, label] = typeof choice === 'string' ? [choice, choice] : choice
    // "中" is "center" of a line, and "small" among sizes.
    return [value, getLang(label, String(value))]
  })
}

/** The place of the choice that a stored value stands for; -1 for none. "1" and 1 are two values. */
export function chosenIndex(choices: readonly Choice[], value: unknown): number {
  const exact = choices.findIndex(([offered]) => offered === value || (offered ?? null) === (value ?? null))
  // What was never set acts as the empty text does.
  return exact < 0 && isBlank(value) ? choices.findIndex(([offered]) => isBlank(offered)) : exact
}
