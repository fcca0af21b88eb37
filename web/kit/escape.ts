/** A value as it stands in a text that is drawn as markup, such as that of a message. */
export function asMarkup(value: unknown): string {
  return String(value).replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}
