import type { MenuNode } from '@common/wire/frame'
import { accepted, callOperation } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'
import { store } from '@/lib/store'

/** The root whose children are modules themselves. */
const gatheringRoot = '9001'
const favouritesRoot = 'myfavorite'

/** The user's whole menu, with what they use often and what they starred in front. */
export async function loadMenu(): Promise<MenuNode[]> {
  const params = { mcode: 'menu', hidedb: store.get('zolva_hidedb') }
  const reply = accepted(await callOperation('sysrun_getmenu', params))
  const { result = [], result2 = [], result3 = [] } = withoutNulls(reply)
  return withFavourites(result, result2, result3)
}

/** Both groups are there from the start, for what is starred later. */
export function withFavourites(roots: MenuNode[], frequent: MenuNode[], favourites: MenuNode[]): MenuNode[] {
  const icon = 'el-icon-star-off'
  const items = [
    { ccode: 'fav01', cname: '常用', icon, items: frequent },
    { ccode: 'fav02', cname: '收藏', icon, items: favourites },
  ]
  return [{ ccode: favouritesRoot, cname: '常用功能', icon, items }, ...roots]
}

export interface Module {
  node: MenuNode
  place?: 'heading' | 'inside'
}

/** The roots as users choose between them. */
export function modulesOf(roots: readonly MenuNode[]): Module[] {
  return roots.flatMap((node): Module[] => {
    const { ccode, items = [] } = node
    if (ccode === gatheringRoot)
      return [
        { node, place: 'heading' },
        ...items.map((child) => ({ node: child, place: 'inside' as const })),
      ]
    if (ccode !== favouritesRoot) return [{ node }]
    const filled = items.filter((group) => group.items?.length)
    return filled.length ? [{ node: { ...node, items: filled } }] : []
  })
}
