const signs: Readonly<Record<string, string>> = {
  lt: '<',
  gt: '>',
  quot: '"',
  '#39': "'",
  nbsp: ' ',
  amp: '&',
}

/** Formatted text, or a part of it, as its lines. */
export const plainText = (formatted: string): string =>
  formatted
    .replace(/<li\b[^<>]*>/gi, '• ')
    .replace(/<br\b[^<>]*>|<\/(?:p|div|h\d|li|tr|pre|blockquote)>/gi, '\n')
    .replace(/<\/?[a-z][^<>]*>/gi, '')
    .replace(/&(lt|gt|quot|#39|nbsp|amp);/g, (_, sign: string) => signs[sign] ?? '')
