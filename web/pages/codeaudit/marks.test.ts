/*
 * Checks that text is cut into marked and unmarked segments which join up to the same text again.
 */
import { expect, it } from 'vitest'
import { markText, marksOf } from './marks'

it('marks every occurrence of a finding, and the selects of a subquery', () => {
  const marked = markText('select a.* from (select * from b) a', marksOf('子查询,*,'))
  expect(marked.filter(({ isMarked }) => isMarked).map(({ text }) => text)).toEqual([
    'select',
    '*',
    'select',
    '*',
  ])
  expect(marked.map(({ text }) => text).join('')).toBe('select a.* from (select * from b) a')
  // The mark is "select" in small letters, so capitals leave one unmarked segment.
  expect(markText('SELECT 1', marksOf('子查询'))).toEqual([{ text: 'SELECT 1', isMarked: false }])
})
