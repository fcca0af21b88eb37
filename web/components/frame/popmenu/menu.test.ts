// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { menuFav } from '@/lib/actions/menu'
import { transport } from '@/lib/request/transport'
import { modulesOf, withFavourites } from './menu'

vi.mock('@/lib/request/transport')

const node = (ccode: string, items = [] as { ccode: string }[]) => ({ ccode, items })

test('what people use often or starred comes first, and only when there is any', () => {
  const roots = [node('1')]
  const codes = (...lists: [{ ccode: string }[], { ccode: string }[]]) =>
    modulesOf(withFavourites(roots, ...lists)).map(({ node: { ccode, items = [] } }) => [
      ccode,
      ...items.map((item) => item.ccode),
    ])
  expect(codes([], [])).toEqual([['1']])
  expect(codes([], [node('a')])).toEqual([['myfavorite', 'fav02'], ['1']])
  expect(codes([node('b')], [node('a')])).toEqual([['myfavorite', 'fav01', 'fav02'], ['1']])
})

test('the first favourite shows at once', async () => {
  vi.mocked(transport).mockResolvedValue({ data: { bsuc: true }, status: 200, headers: {} })
  const order = node('order')
  const menu = withFavourites([node('1', [order])], [], [])
  await new Promise((done) => menuFav(order, menu, done))
  expect(modulesOf(menu)[0]?.node.items).toMatchObject([{ ccode: 'fav02', items: [order] }])
})

test('the gathering root is a heading above its modules', () => {
  const modules = modulesOf([node('1'), node('9001', [node('a'), node('b')]), node('2')])
  expect(modules.map(({ node: { ccode }, place }) => [ccode, place])).toEqual([
    ['1', undefined],
    ['9001', 'heading'],
    ['a', 'inside'],
    ['b', 'inside'],
    ['2', undefined],
  ])
})
