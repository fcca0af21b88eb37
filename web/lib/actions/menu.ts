/*
 * Changes to a menu entry go to the server first, and the tree on the page follows only when the
 * reply is no refusal, so a refused change leaves the menu as it was. The permission check works
 * alike, and sends a refusal down its own callback.
 */
import { isRefused } from '@common/reply'
import type { MenuNode } from '@common/wire/frame'
import { toast } from '../messages'
import { calling, type OnFailure, type OnReply } from './call'

const validate = calling('sysrun_menuvalidate', (code: string) => ({ code }))

export function menuAuth(code: string, onAllowed?: (result: unknown) => void, onDenied?: OnReply): void {
  validate(code, (reply) => {
    if (isRefused(reply)) onDenied?.(reply)
    else onAllowed?.(reply.result)
  })
}

const saveFavourite = calling('sysrun_menufav', (menucode: string, bfav: string) => ({ menucode, bfav }))

/** Makes a menu entry a favourite or an ordinary one again, on the server and in the menu tree. */
export function menuFav(entry: MenuNode, menu: MenuNode[], onReply?: OnReply, onFailure?: OnFailure): void {
  const flag = entry.bfav === '1' ? '0' : '1'
  saveFavourite(
    entry.ccode,
    flag,
    (reply) => {
      if (isRefused(reply)) toast.warning(reply.msg)
      else markFavourite(entry, menu, flag)
      // The caller hears of refusals too, after the tree has been brought up to date.
      onReply?.(reply)
    },
    onFailure,
  )
}

function markFavourite(entry: MenuNode, menu: MenuNode[], flag: string): void {
  entry.bfav = flag
  // Other nodes may stand for the same entry, so they are matched by code.
  for (const node of nodesWithin(menu, 3)) if (node.ccode === entry.ccode) node.bfav = flag

  const favourites = find(find(menu, 'myfavorite')?.items, 'fav02')
  if (!favourites) return
  const group = (favourites.items ??= [])
  const place = group.findIndex((node) => node.ccode === entry.ccode)
  // The place is looked up first, so that marking an entry twice adds it once.
  if (flag === '1' && place < 0) group.push(entry)
  else if (flag === '0' && place >= 0) group.splice(place, 1)
}

/**
 * Yields a node before its children: with 3 levels, the third is yielded but not entered.
 */
function* nodesWithin(nodes: readonly MenuNode[], levels: number): Generator<MenuNode> {
  for (const node of nodes) {
    yield node
    if (levels > 1) yield* nodesWithin(node.items ?? [], levels - 1)
  }
}

function find(nodes: readonly MenuNode[] | undefined, code: string): MenuNode | undefined {
  return nodes?.find((node) => node.ccode === code)
}
