const mostWords = 50

/** What somebody looks for, word by word as it was typed: the words may stand in any order. */
export const typedWords = (sought: string): string[] =>
  sought.replaceAll(',', '').split(/\s+/).filter(Boolean).slice(0, mostWords)

export const searchWords = (sought: string): string[] => typedWords(sought).map(searchable)

export const hasWords = (text: string, words: readonly string[]): boolean => {
  const searched = searchable(text)
  return words.every((word) => searched.includes(word))
}

/** A text to look for, or to find it in: without regard to case, and to whether a keyboard or a phone wrote its apostrophes. */
export const foldSearch = (text: string): string => text.toLowerCase().replace(/[‘’]/g, "'")

/** Figures are found with their commas and without. */
const searchable = (text: string): string => foldSearch(text.replaceAll(',', ''))
