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

/** Whether a text comes from an editor with formats: these begin with a tag of a paragraph or table, people's own words don't. */
export const isFormatted = (text: string) => /^<(?:p|div|h\d|[ou]l|pre|blockquote|table)\b[^<>]*>/i.test(text)

/** The lines of a formatted text, without their formats and pictures. Its last tag may have been cut. */
export const linesOf = (text: string) =>
  withoutEscapes(
    text
      .replace(/<li\b[^<>]*>/gi, '• ')
      // An empty cell holds the end of a line.
      .replace(/<br\b[^<>]*>(?=<\/t[dh]>)/gi, '')
      // Figures of two cells would become one, and an empty cell would move those behind it.
      .replace(/<\/t[dh]>(?=\s*<t[dh]\b)/gi, ' | ')
      .replace(/<br\b[^<>]*>|<\/(?:p|div|h\d|li|tr|pre|blockquote)>/gi, '\n')
      .replace(/<\/?[a-z][^<>]*(?:>|$)/gi, ''),
  )
