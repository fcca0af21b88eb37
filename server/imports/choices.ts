import { choiceFinder } from '../../common/choice-finder'
import { onceFor } from '../../common/read-once'
import type { ModelField } from '../company/model'

type Choices = NonNullable<ModelField['choices']>
type Choice = Choices[number]

/** Gives the code of the choice that a text stands for. */
export type FindCode = (text: string) => string | undefined

interface Finder {
  /** What a choice is called, in other languages too. */
  namesOf?: (choice: Choice) => Iterable<string>
  /** Sheets hold what people saw. */
  isNameFirst?: boolean
}

export function codeFinder(
  choices: Choices,
  { namesOf = ({ name }) => [name], isNameFirst }: Finder = {},
): FindCode {
  const find = choiceFinder(choices, { codeOf: ({ code }) => code, namesOf })
  return (text) => find(text, isNameFirst)?.code
}

/** The codes of what a text names among choices, one or several; nothing where it says anything else. */
export function offeredIn(choices: Choices, text: string, codeOf: FindCode): string | undefined {
  const codes = chosenIn({ type: 'list', choices }, text, codeOf).map(codeOf)
  return codes.includes(undefined) ? undefined : codes.join(',')
}

/** What people put between names, as where they paste them. */
const commas = /([,，、;；])/

/** Of how many pieces between commas a name consists at most. */
const longestOf = onceFor((choices: Choices) =>
  choices.reduce((most, { name }) => Math.max(most, name.split(commas).length), 1),
)

/** The texts of the choices that a value names. They may hold commas themselves: then the longest one counts. */
export function chosenIn(
  { type, isSeveral = type === 'list', choices = [] }: Pick<ModelField, 'type' | 'isSeveral' | 'choices'>,
  text: string,
  codeOf: FindCode,
): string[] {
  if (!isSeveral) return [text]
  const pieces = text.split(commas)
  const chosen: string[] = []
  for (let at = 0; at < pieces.length;) {
    const joined = (length: number) => pieces.slice(at, at + length).join('')
    let length = longestOf(choices)
    while (length > 1 && codeOf(joined(length)) === undefined) length -= 2
    chosen.push(joined(length))
    at += length + 1
  }
  return chosen
}
