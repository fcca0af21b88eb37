/** What stands for yes and no in cells that hold one of their own, or a mark. */
const yesAndNo = [
  { name: '是', code: '1', marks: ['true', '√', '✓', '✔'] },
  { name: '否', code: '0', marks: ['false', '×', '✗', '✘'] },
]

/** Gives the choice that a text stands for. Where texts are what people saw, a name may be the code of another choice. */
export type FindChoice<Choice> = (text: string, isNameFirst?: boolean) => Choice | undefined

interface Known<Choice> {
  codeOf: (choice: Choice) => string
  /** What a choice is called, in other languages too. */
  namesOf: (choice: Choice) => Iterable<string>
}

/** A name that several choices have stands for none. */
export function choiceFinder<Choice>(
  choices: readonly Choice[],
  { codeOf, namesOf }: Known<Choice>,
): FindChoice<Choice> {
  const codes = new Map(choices.map((choice) => [codeOf(choice), choice]))
  const named = new Map<string, Choice | undefined>()
  /** Sheets of one's own say "yes" for "Yes". */
  const inSmallLetters = new Map<string, Choice | undefined>()
  function note(names: typeof named, name: string, choice: Choice): void {
    const known = names.get(name)
    const isShared = names.has(name) && !(known && codeOf(known) === codeOf(choice))
    names.set(name, isShared ? undefined : choice)
  }
  for (const choice of choices) {
    for (const text of namesOf(choice)) {
      const name = text.trim()
      note(named, name, choice)
      note(inSmallLetters, name.toLowerCase(), choice)
    }
  }
  const isYesOrNo = codes.size === 2 && codes.has('1') && codes.has('0')
  function ticked(mark: string): Choice | undefined {
    const meant = yesAndNo.find(({ marks }) => marks.includes(mark))
    return meant && (named.get(meant.name) ?? (isYesOrNo ? codes.get(meant.code) : undefined))
  }
  return (text, isNameFirst) => {
    const wanted = text.trim()
    const [first, second] = isNameFirst ? [named, codes] : [codes, named]
    const small = wanted.toLowerCase()
    return first.get(wanted) ?? second.get(wanted) ?? ticked(small) ?? inSmallLetters.get(small)
  }
}
