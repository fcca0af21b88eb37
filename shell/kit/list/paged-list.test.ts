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
  // Neither failure moved the page on, because ask sets it only after a good reply. It is still 1,
  // so this asks for page 2.
  await list.loadMore()
  await list.loadMore()
  // Page 3 was the last, so this one asks for nothing.
  await list.loadMore()
  expect(list).toMatchObject({ rows: ['row 1', 'row 2', 'row 3'], failure: '', isLast: true })
  expect(asked).toEqual([1, 2, 1, 2, 3])
})

test('a reload voids what is under way, and later pages go on behind the rows that are there', async () => {
  const answers: ((page: ListPage<string>) => void)[] = []
  const asked: (string | undefined)[] = []
  const list = pagedList<string>((_, before) => {
    asked.push(before.at(-1))
    return new Promise((answer) => answers.push(answer))
  })
  const first = list.reload()
  answers[0]?.({ rows: ['a', 'b'], isLast: false })
  await first
  // The reload starts a newer run, so the answer to loadMore is void whenever it comes.
  const both = [list.loadMore(), list.reload()]
  // Ignored, since the reload is still loading: the requests stay at three.
  void list.loadMore()
  expect(answers).toHaveLength(3)
  const taken = vi.fn()
  answers[2]?.({ rows: ['new', 'a'], isLast: false })
  // The older answer comes last and finds its run stale, so neither its rows nor its taken count.
  answers[1]?.({ rows: ['c', 'd'], isLast: true, taken })
  await Promise.all(both)
  expect(list).toMatchObject({ rows: ['new', 'a'], isLast: false, isLoading: false })
  expect(taken).not.toHaveBeenCalled()
  void list.loadMore()
  expect(asked).toEqual([undefined, 'b', undefined, 'a'])
})

test('a refresh brings as many rows as there were, all at once', async () => {
  let stored = [...'abcdefgh']
  let hold = Promise.resolve()
  const list = pagedList<string>(async (_, before) => {
    const from = before.length ? stored.indexOf(before.at(-1) as string) + 1 : 0
    // Only the pages behind the first wait, which holds a refresh halfway.
    if (from) await hold
    return { rows: stored.slice(from, from + 2), isLast: from + 2 >= stored.length }
  })
  await list.reload()
  await list.loadMore()
  await list.loadMore()
  stored = [...'nabcdfgh']
  let goOn = () => {}
  hold = new Promise<void>((done) => (goOn = done))
  // Six rows are there, so this loads na, bc and df before it replaces any; until then the old six
  // stay.
  const refreshed = list.refresh()
  await list.loadMore()
  expect(list.rows.join('')).toBe('abcdef')
  goOn()
  await refreshed
  expect(list.rows.join('')).toBe('nabcdf')
  await list.loadMore()
  expect(list).toMatchObject({ rows: stored, isLast: true })

  // Another filter's rows come in the place of these, and from the top.
  const searched = list.search()
  // The search marks the rows as stale, so the refresh aims at no number of rows and stops after
  // one page, n and a, instead of loading all eight again.
  await Promise.all([searched, list.refresh()])
  expect(list).toMatchObject({ rows: ['n', 'a'], isStale: false })
})
