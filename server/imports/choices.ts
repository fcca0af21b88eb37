import { onceFor } from '../../common/read-once'
import type { ModelField } from '../company/model'

type Choices = NonNullable<ModelField['choices']>
type Choice = Choices[number]

/** Gives the code of the choice that a text stands for. */
export type FindCode = (text: string) => string | undefined

/** What cells that hold a yes or no of their own, or a mark, stand for: a name, or else a code. */
const ticks = new Map(
  ['true', '√', '✓', '✔']
    .map((text): [string, string[]] => [text, ['是', '1']])
    .concat(['false', '×', '✗', '✘'].map((text) => [text, ['否', '0']])),
)

interface Finder {
  /** What a choice is called, in other languages too. */
  namesOf?: (choice: Choice) => Iterable<string>
  /** Sheets hold what people saw, and a name may be the code of another choice. */
  isNameFirst?: boolean
}

/** A name that several choices have stands for none. */
export function codeFinder(
  choices: Choices,
  { namesOf = ({ name }) => [name], isNameFirst }: Finder = {},
): FindCode {
  const codes = new Map(choices.map(({ code }) => [code, code]))
  const named = new Map<string, string | undefined>()
  /** Sheets of one's own say "yes" for "Yes". */
  const inSmallLetters = new Map<string, string | undefined>()
  const note = (names: typeof named, name: string, code: string) =>
    names.set(name, !names.has(name) || names.get(name) === code ? code : undefined)
  for (const choice of choices) {
    for (const text of namesOf(choice)) {
      const name = text.trim()
      note(named, name, choice.code)
      note(inSmallLetters, name.toLowerCase(), choice.code)
    }
  }
  const [first, second] = isNameFirst ? [named, codes] : [codes, named]
  return (text) => {
    const wanted = text.trim()
    const [name = '', code = ''] = ticks.get(wanted.toLowerCase()) ?? []
    const written = first.get(wanted) ?? second.get(wanted)
    return written ?? named.get(name) ?? codes.get(code) ?? inSmallLetters.get(wanted.toLowerCase())
  }
}

/** The codes of what a text names among choices, one or several; nothing where it says anything else. */
export function offeredIn(choices: Choices, text: string, codeOf: FindCode): string | undefined {
  const codes = chosenIn({ type: 'list', choices }, text, codeOf).map(codeOf)
  return codes.includes(undefined) ? undefined : codes.join(',')
}

const commas = /([,，、])/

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
