// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { pagedList, type ListPage } from './paged-list'

vi.mock('@shell/lib/toast', () => ({ tellFailure: vi.fn() }))

test('a failed page is asked for again, and rows stay until others replace them', async () => {
  const asked: number[] = []
  let isBroken = false
  const list = pagedList<string>(async (page) => {
    asked.push(page)
    if (isBroken) throw new Error('refused')
    return { rows: [`row ${page}`], isLast: page === 3 }
  })
  await list.reload()
  isBroken = true
  await list.loadMore()
  await list.reload()
  expect(list).toMatchObject({ rows: ['row 1'], failure: 'refused', isLoading: false })
  isBroken = false
  await list.loadMore()
  await list.loadMore()
  await list.loadMore()
  expect(list).toMatchObject({ rows: ['row 1', 'row 2', 'row 3'], failure: '', isLast: true })
  expect(asked).toEqual([1, 2, 1, 2, 3])
})

test('a reload voids what is under way', async () => {
  const answers: ((page: ListPage<string>) => void)[] = []
  const list = pagedList<string>(() => new Promise((answer) => answers.push(answer)))
  const both = [list.reload(), list.reload()]
  void list.loadMore()
  expect(answers).toHaveLength(2)
  answers[1]?.({ rows: ['new'], isLast: true })
  answers[0]?.({ rows: ['old'], isLast: false })
  await Promise.all(both)
  expect(list).toMatchObject({ rows: ['new'], isLast: true, isLoading: false })
})
