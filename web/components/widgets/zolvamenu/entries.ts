import { inLanguage } from '@/lib/translated-data'

/** An entry of a menu, as designs store it. */
export interface MenuEntry {
  code?: string
  title?: string
  icon?: string
  options?: MenuEntry[]
}

/** An entry with its place, which designs name too: "10" is the first below the second. */
export interface PlacedEntry {
  index: string
  entry: MenuEntry
  children: PlacedEntry[]
}

/** What a menu without entries shows. */
const examples: readonly MenuEntry[] = [
  { code: '1', title: '处理中心' },
  {
    code: '2',
    title: '工作台',
    options: ['选项1', '选项2', '选项3'].map((title) => ({ code: title, title })),
  },
]

/** The entries of a menu. There are two levels. */
export function placedEntries(stored: unknown): PlacedEntry[] {
  const entries = Array.isArray(stored) && stored.length ? (stored as MenuEntry[]) : inLanguage(examples)
  return entries.map((entry, place) => {
    const below = Array.isArray(entry.options) ? entry.options : []
    const children = below.map((child, at) => ({ index: `${place}${at}`, entry: child, children: [] }))
    return { index: String(place), entry, children }
  })
}
