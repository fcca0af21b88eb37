import { halfWidth } from './half-width'

const shares = { '%': 'e-2', '‰': 'e-3' }

/** The number that a text or a cell stands for, also with group commas, wide digits or as a share: "25%" is 0.25. */
export function readNumber(value: unknown): number | undefined {
  const text = halfWidth(String(value ?? ''))
    .trim()
    .replace(/(\d)\s*([%‰])$/, (_match, digit: string, sign: keyof typeof shares) => digit + shares[sign])
  if (!text) return undefined
  const number = Number(/^[+-]?\d{1,3}(,\d{3})+(\.\d+)?(e-\d)?$/.test(text) ? text.replaceAll(',', '') : text)
  return Number.isFinite(number) ? number : undefined
}
