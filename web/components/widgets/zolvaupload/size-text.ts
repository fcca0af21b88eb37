/**
 * Writes a count of bytes for people, in steps of 1024 up to GB.
 */
const units = ['B', 'KB', 'MB', 'GB']

/** 1536 as "1.5 KB". */
export function sizeText(bytes: unknown): string {
  const size = Number(bytes)
  if (!size) return ''
  const unit = Math.min(Math.floor(Math.log2(size) / 10), units.length - 1)
  return `${Number((size / 1024 ** unit).toFixed(1))} ${units[unit] ?? ''}`
}
