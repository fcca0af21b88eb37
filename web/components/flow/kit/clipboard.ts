import { uuid } from '@/lib/format/keys'
import { toast } from '@/lib/messages'

/** Settings that go from one node or link to another; a paste takes them as they are by then, and empties it. */
export function settingsClipboard<Meta extends object>() {
  let copied: Meta | undefined
  return {
    copy(meta: Meta): void {
      copied = meta
      toast.done('复制成功')
    },
    paste(): (Meta & { id: string }) | undefined {
      if (!copied) {
        toast.warning('无数据')
        return undefined
      }
      const pasted = { ...(JSON.parse(JSON.stringify(copied)) as Meta), id: uuid() }
      copied = undefined
      toast.done('粘贴成功')
      return pasted
    },
  }
}
