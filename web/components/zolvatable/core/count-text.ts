import { getLang } from '@/lib/translation'

/** A text that says how many rows of how many are meant. */
export function countText(text: string, part: number, whole = part): string {
  const [some, all] = [part, whole].map((count) => count.toLocaleString('en-US'))
  return getLang(text).replace('{0}', String(some)).replace('{1}', String(all))
}
