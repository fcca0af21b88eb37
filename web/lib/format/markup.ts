/** A value as it stands in a message, whose text is drawn as markup. */
export function asMarkup(value: unknown): string {
  return String(value).replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}
