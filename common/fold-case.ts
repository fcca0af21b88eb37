/**
 * A text as the database compares it without regard to case: it knows the letters from A to Z alone. `toLowerCase` makes
 * a "k" of the Kelvin sign too, and so one address of two.
 */
export const foldCase = (text: string): string => text.replace(/[A-Z]+/g, (letters) => letters.toLowerCase())
