import type { StoredMessage } from '@common/wire/phone'
import { reactive, ref } from 'vue'
import { pagedList, type PagedList } from '@shell/kit/list'
import { accepted, getUserInfo, postasync, succeeded, type Reply } from '@shell/lib/server'
import { stored } from '@shell/lib/storage'

export interface Message extends StoredMessage {
  /** Ticked, to be deleted. */
  sel?: boolean
}

/** The messages of the signed-in user, and how many of them wait to be read. */
export function useMessages() {
  const filter = reactive({ bunread: false, cmsg: '' })
  const unread = ref(0)
  let asked = {}

  const list: PagedList<Message> = pagedList(async (page, before) => {
    // Later pages go on with the first one's filter, whatever has been typed since.
    if (page === 1) asked = { bunread: filter.bunread ? '1' : '0', cmsg: filter.cmsg }
    const reply = accepted(
      await postasync('sysrun_getappmsg', {
        userinfo: getUserInfo(),
        code: stored('usercode'),
        page,
        after: before.at(-1)?.place ?? '',
        ...asked,
      }),
    )
    const { next, unread: count } = reply.result1 ?? {}
    // A server that goes by the page's number sends some again when new ones have come.
    const known = new Set(before.map(({ id }) => id))
    return {
      rows: (reply.result ?? []).filter(({ id }) => !known.has(id)),
      isLast: !next,
      taken: () => (unread.value = Number(count) || 0),
    }
  })

  async function markRead({ id, bread }: Message): Promise<void> {
    if (bread === '1') return
    const reply = await postasync('sysrun_setmsgread', { key: id, userinfo: getUserInfo() })
    // A second tap, or a reload, may have been faster.
    const message = list.rows.find((row) => row.id === id)
    if (!succeeded(reply) || !message || message.bread === '1') return
    message.bread = '1'
    if (unread.value > 0) unread.value--
  }

  async function removeTicked(): Promise<Reply> {
    const ids = list.rows.filter((row) => row.sel).map((row) => row.id)
    const reply = await postasync('sysrun_delwxmsg', { userinfo: getUserInfo(), ids: ids.join(',') })
    if (succeeded(reply)) void list.refresh()
    return reply
  }

  function untick(): void {
    for (const row of list.rows) row.sel = false
  }

  return { list, filter, unread, markRead, removeTicked, untick }
}
