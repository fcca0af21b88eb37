let translate = (text: string) => text

export function translateBy(given: typeof translate): void {
  translate = given
}

/** A text that this layer shows by itself, in the user's language. */
export const getLang = (text: string): string => translate(text)
