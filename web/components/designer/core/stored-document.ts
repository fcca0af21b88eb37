import { reactive } from 'vue'
import { confirmRisk } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'

/** What one page edits and saves as a whole: a component, a style sheet, a library. */
export interface StoredDocument {
  /** "failed": what is stored could not be read, and a save would replace it. */
  state: 'loading' | 'ok' | 'failed'
  fault: string
  /** Hands the stored text to the page; never rejects. */
  load(): Promise<void>
  /** To be asked before a text is saved: nobody replaces what they have not seen without knowing it. */
  mayOverwrite(text: string): Promise<boolean>
  /** To be told after each save. */
  saved(text: string): void
}

export const confirmOverwrite = (): Promise<boolean> =>
  confirmRisk('原有内容加载失败，保存会覆盖服务器上的内容，确认保存吗？')

export function createStoredDocument(
  read: () => Promise<string>,
  take: (text: string) => void,
): StoredDocument {
  /** The stored text, as far as this page knows. */
  let known = ''
  /** What was to be saved last: it may have arrived although no answer came. */
  let sent: string | undefined

  const stored: StoredDocument = reactive<StoredDocument>({
    state: 'loading',
    fault: '',

    async load() {
      stored.state = 'loading'
      try {
        known = await read()
        take(known)
        stored.state = 'ok'
      } catch (error) {
        console.error(error)
        stored.fault = failureText(error)
        stored.state = 'failed'
      }
    },

    async mayOverwrite(text) {
      const earlier = sent
      sent = text
      if (stored.state === 'loading') return false
      if (stored.state === 'failed') return confirmOverwrite()
      // Without an answer the save will fail too, and say why.
      const current = await read().catch(() => known)
      if (current === known || current === earlier) return true
      return confirmRisk('打开后已有人保存过该内容，继续保存会覆盖其修改，确认覆盖吗？')
    },

    saved(text) {
      known = text
      stored.state = 'ok'
    },
  })
  return stored
}
