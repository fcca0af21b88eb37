/** The number that a text or a cell stands for, also with group commas and wide digits; nothing for no number. */
export function readNumber(value: unknown): number | undefined {
  const text = String(value ?? '')
    .replace(/[！-～]/g, (wide) => wide.normalize('NFKC'))
    .trim()
  if (!text) return undefined
  const number = Number(/^[+-]?\d{1,3}(,\d{3})+(\.\d+)?$/.test(text) ? text.replaceAll(',', '') : text)
  return Number.isFinite(number) ? number : undefined
}
