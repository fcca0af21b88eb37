/** A value as it stands in a text that is drawn as markup, such as that of a message. */
export function asMarkup(value: unknown): string {
  return String(value).replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}

/**
 * A text that may hold markup, with the signs that can't belong to any as text: in "Ann <ann@example.com>", "a<b" or an
 * address with "&copy=1" the browser would find tags and signs, and drop or replace them.
 */
export function withPlainSigns(text: string): string {
  const lastEnd = text.lastIndexOf('>')
  return text
    .replace(/<(\/?[a-z][\w:-]*[\s/>]|[!?])?/gi, (sign, tag: string | undefined, at: number) =>
      tag && at < lastEnd ? sign : asMarkup(sign),
    )
    .replace(/&(?=\w+=)/g, '&amp;')
}
