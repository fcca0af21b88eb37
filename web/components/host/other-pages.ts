import { onScopeDispose, shallowRef, watch } from 'vue'
import type { FormHost, Row } from './host'
import { checkForNewer, isOther, stateFields } from './newer-record'
import { isShown } from './visibility'

/** A state of a record that a page has read. */
interface ReadState {
  model: string
  stored: Row
}

/**
 * What somebody has done to a record in a dialog, a drawer or another tab is on this page, too, when they come back to it.
 * Gives what tells the other pages which state this one has read.
 */
export function followOtherPages(host: FormHost): (head: Row) => void {
  const pages = new BroadcastChannel('read-states')
  onScopeDispose(() => pages.close())
  const heard = shallowRef<Row>()
  pages.onmessage = ({ data: { model, stored } }: MessageEvent<ReadState>) => {
    const isOwn = [host.data.keyid, host.coming?.key].includes(stored.keyid as string)
    if (isOwn && model === host.voucherinfo.voucherno) heard.value = stored
  }
  // What the page itself reads from here on is newer.
  watch(
    () => host.coming,
    (coming) => coming && (heard.value = undefined),
    { flush: 'sync' },
  )
  let isFollowing = false

  /** Once nothing lies over the page, and it reads and saves nothing itself. */
  function due(): Row | undefined {
    const stored = heard.value
    const isOnPage = stored?.keyid === host.data.keyid && isShown(host)
    const isCovered = () => [...host.dialogitems, ...host.draweritems].some(({ visible }) => visible)
    return isOnPage && !isCovered() && !host.coming && !host.saving && !host.outdated ? stored : undefined
  }
  watch(due, async (stored) => {
    if (!stored) return
    // Its user reads it once.
    heard.value = undefined
    if (!isOther(host, stored)) return
    isFollowing = true
    const follow = host.vostate === 'browse' ? host.readAgain('beside') : checkForNewer(host)
    await follow.finally(() => (isFollowing = false))
  })

  return (head) => {
    // Pages that follow each other would never end. One that has been left meanwhile tells nothing.
    if (isFollowing || !host.scope.active) return
    const fields = ['keyid', ...stateFields].filter((field) => field in head)
    const stored = Object.fromEntries(fields.map((field) => [field, head[field]]))
    pages.postMessage({ model: host.voucherinfo.voucherno, stored } satisfies ReadState)
  }
}
