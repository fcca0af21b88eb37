import { foldSearch } from '@common/search-words'

/**
 * The one choice that a text names in full, or by its code where that is no part of any name. A name that stands for
 * several values names none of them.
 */
export function choiceNamed<Choice extends { value: unknown; label: string; note?: string }>(
  text: string,
  choices: readonly Choice[],
): Choice | undefined {
  const name = foldSearch(text.trim())
  const named = choices.filter(({ label }) => foldSearch(label.trim()) === name)
  const [first = codedAs(text, choices)] = named
  return named.every(({ value }) => value === first?.value) ? first : undefined
}

/**
 * The choice that Enter takes for a text, by its place: one that has the text as its name, or else beside it, comes
 * before those that only contain it. It takes none (-1) for a number that lacks its end, as "P020" of several codes.
 */
export function placeMeant(text: string, choices: readonly { label: string; note?: string }[]): number {
  const name = foldSearch(text.trim())
  const named = choices.findIndex(({ label }) => foldSearch(label.trim()) === name)
  if (named >= 0) return named
  const beside = choices.findIndex(({ note = '' }) => foldSearch(note).split(' ').includes(name))
  if (beside >= 0) return beside
  const [first, second] = choices
  return first && second && isCutNumber(name, foldSearch(first.label)) ? -1 : 0
}

function isCutNumber(text: string, label: string): boolean {
  const end = label.indexOf(text) + text.length
  return end >= text.length && /^\d\d$/.test(label.slice(end - 1, end + 1))
}

/** What somebody means who has typed the text and gone on: a name in full, or after Enter the first that fits. */
export function choiceMeant<Choice extends { value: unknown; label: string; note?: string }>(
  text: string,
  choices: readonly Choice[],
  isFirstMeant: boolean,
  isSearched = false,
): Choice | undefined {
  // A search may find them by something else than their names.
  const found = isSearched ? choices : choicesFor(text, choices)
  return choiceNamed(text, choices) ?? (isFirstMeant ? found[placeMeant(text, found)] : undefined)
}

/** Around signs nobody sees whether there is a blank: "2026 - A" has "2026-A". */
const searched = (text: string) => foldSearch(text.trim()).replace(/ *([-–/.:]) */g, '$1')

function fitting<Choice extends { label: string; note?: string }>(
  text: string,
  choices: readonly Choice[],
): readonly Choice[] {
  const query = searched(text)
  return choices.filter(({ label, note = '' }) => searched(`${label} ${note}`).includes(query))
}

/** People know codes by heart, and type "1" for the beginning of "10 days" as well. */
function codedAs<Choice extends { value: unknown; label: string; note?: string }>(
  text: string,
  choices: readonly Choice[],
): Choice | undefined {
  const coded = choices.find(({ value }) => String(value) === text.trim())
  return coded && !fitting(text, choices).length ? coded : undefined
}

/** Those that a text fits, be it in the name or beside it, or else the one that has it as its code. */
export function choicesFor<Choice extends { value: unknown; label: string; note?: string }>(
  text: string,
  choices: readonly Choice[],
): readonly Choice[] {
  const coded = codedAs(text, choices)
  return coded ? [coded] : fitting(text, choices)
}
