import type { Choice } from '@/components/designer/panel/rows'

/** Joins and filters are set step by step or written by hand. A missing mode is the first, and stays missing. */
export const modes = (stored: string | undefined): readonly [Choice, Choice] => [
  [stored === 'userdef' ? 'guide' : stored, '向导式'],
  ['userdef', '自定义语句'],
]
