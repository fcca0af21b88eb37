const signs: Readonly<Record<string, string>> = {
  lt: '<',
  gt: '>',
  quot: '"',
  '#39': "'",
  nbsp: ' ',
  amp: '&',
}
export const withoutEscapes = (text: string) =>
  text.replace(/&(lt|gt|quot|#39|nbsp|amp);/g, (_, sign: string) => signs[sign] ?? '')

/** The lines of a formatted text, without their formats and pictures. Its last tag may have been cut. */
export const linesOf = (text: string) =>
  withoutEscapes(
    text
      .replace(/<li\b[^<>]*>/gi, '• ')
      .replace(/<br\b[^<>]*>|<\/(?:p|div|h\d|li|tr|pre|blockquote)>/gi, '\n')
      .replace(/<\/?[a-z][^<>]*(?:>|$)/gi, ''),
  )
