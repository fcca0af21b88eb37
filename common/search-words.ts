/** What somebody looks for, word by word: the words may stand in any order. */
export const searchWords = (sought: string): string[] => searchable(sought).split(/\s+/).filter(Boolean)

export const hasWords = (text: string, words: readonly string[]): boolean => {
  const searched = searchable(text)
  return words.every((word) => searched.includes(word))
}

/** Figures are found with their commas and without. */
export const searchable = (text: string): string => text.replaceAll(',', '').toLowerCase()
