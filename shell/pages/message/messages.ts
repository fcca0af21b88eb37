import { reactive, ref } from 'vue'
import { pagedList } from '@shell/kit/list'
import { accepted, getUserInfo, postasync, succeeded, type Reply } from '@shell/lib/server'
import { stored } from '@shell/lib/storage'

export interface Message {
  id: string
  ctitle: string
  cmsg: string
  ddate: string
  /** The page that the message points to; empty for none. */
  curl: string
  bread: string
  /** Ticked, to be deleted. */
  sel?: boolean
}

/** The messages of the signed-in user, and how many of them wait to be read. */
export function useMessages() {
  const filter = reactive({ bunread: false, cmsg: '' })
  const unread = ref(0)
  let asked = {}

  const list = pagedList<Message>(async (page) => {
    // Later pages go on with the first one's filter, whatever has been typed since.
    if (page === 1) asked = { bunread: filter.bunread ? '1' : '0', cmsg: filter.cmsg }
    const reply = accepted(
      await postasync<Message[]>('sysrun_getappmsg', {
        userinfo: getUserInfo(),
        code: stored('usercode'),
        page,
        ...asked,
      }),
    )
    const { next, unread: count } = reply.result1 as { next: boolean; unread: number }
    unread.value = Number(count) || 0
    return { rows: reply.result ?? [], isLast: !next }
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
    if (succeeded(reply)) void list.reload()
    return reply
  }

  function untick(): void {
    for (const row of list.rows) row.sel = false
  }

  return { list, filter, unread, markRead, removeTicked, untick }
}
