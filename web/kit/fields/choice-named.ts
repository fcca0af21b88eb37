/** The one choice that a text names in full. A name that stands for several values names none of them. */
export function choiceNamed<Choice extends { value: unknown; label: string }>(
  text: string,
  choices: readonly Choice[],
): Choice | undefined {
  const name = text.trim().toLowerCase()
  const named = choices.filter(({ label }) => label.trim().toLowerCase() === name)
  const [first] = named
  return named.every(({ value }) => value === first?.value) ? first : undefined
}
