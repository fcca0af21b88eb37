import type { MenuNode } from '@common/wire/frame'
import { accepted, callOperation } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'
import { store } from '@/lib/store'

/** The root whose children are modules themselves. */
const gatheringRoot = '9001'

/** The user's whole menu, with what they use often and what they starred in front. */
export async function loadMenu(): Promise<MenuNode[]> {
  const params = { mcode: 'menu', hidedb: store.get('zolva_hidedb') }
  const reply = accepted(await callOperation('sysrun_getmenu', params))
  const { result = [], result2 = [], result3 = [] } = withoutNulls(reply)
  return withFavourites(result, result2, result3)
}

export function withFavourites(roots: MenuNode[], frequent: MenuNode[], favourites: MenuNode[]): MenuNode[] {
  const icon = 'el-icon-star-off'
  const items = [
    { ccode: 'fav01', cname: '常用', icon, items: frequent },
    { ccode: 'fav02', cname: '收藏', icon, items: favourites },
  ].filter(({ items }) => items.length)
  return items.length ? [{ ccode: 'myfavorite', cname: '常用功能', icon, items }, ...roots] : roots
}

export interface Module {
  node: MenuNode
  place?: 'heading' | 'inside'
}

/** The roots as users choose between them. */
export function modulesOf(roots: readonly MenuNode[]): Module[] {
  return roots.flatMap((node): Module[] =>
    node.ccode === gatheringRoot
      ? [
          { node, place: 'heading' },
          ...(node.items ?? []).map((child) => ({ node: child, place: 'inside' as const })),
        ]
      : [{ node }],
  )
}
