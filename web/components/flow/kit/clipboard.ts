import { uuid } from '@/lib/format/keys'
import { msg } from '@/lib/messages'

/** Settings that go from one node or link to another; a paste takes them as they are by then, and empties it. */
export function settingsClipboard<Meta extends object>() {
  let copied: Meta | undefined
  return {
    copy(meta: Meta): void {
      copied = meta
      msg('复制成功', '2')
    },
    paste(): (Meta & { id: string }) | undefined {
      if (!copied) {
        msg('无数据', '4')
        return undefined
      }
      const pasted = { ...(JSON.parse(JSON.stringify(copied)) as Meta), id: uuid() }
      copied = undefined
      msg('粘贴成功', '2')
      return pasted
    },
  }
}
