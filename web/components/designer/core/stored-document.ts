import { reactive } from 'vue'
import { isRefused } from '@common/reply'
import type { StampedReply } from '@common/wire/stamp'
import { alertBox, confirmRisk, toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { stampedSaves, type SentSave, type Stored } from './stamped-saves'

/** What one page edits and saves as a whole: a component, a style sheet, a library, a flow. */
export interface StoredDocument {
  /** "failed": what is stored could not be read, and a save would replace it. */
  state: 'loading' | 'ok' | 'failed'
  fault: string
  /** What the server says of what is stored, such as that parts of it do nothing. */
  notice: string
  isSaving: boolean
  /** Hands the stored text to the page; never rejects. */
  load(): Promise<void>
  /**
   * Stores a text under a mask, and asks before that replaces what this page has not seen. Gives whether the server has
   * it; why not, the user has read.
   */
  save(text: string): Promise<boolean>
  /** What the page knows the stored text by. */
  readonly stamp: string | undefined
  /** As `StampedSaves` tells it: even a text that was put back may differ from what is stored. */
  readonly isInDoubt: boolean
  /** For a page that knows without loading what is stored. */
  saved(text: string): void
}

interface DocumentStore {
  read(): Promise<Stored & { text: string; notice?: string | undefined }>
  /** Shows the stored text; one that it can't read makes it throw. */
  take(text: string): void
  write(text: string, sent: SentSave): Promise<StampedReply>
}

export const confirmOverwrite = (): Promise<boolean> =>
  confirmRisk('原有内容加载失败，保存会覆盖服务器上的内容，确认保存吗？', '替换')

export function createStoredDocument({ read, take, write }: DocumentStore): StoredDocument {
  const saves = stampedSaves({ read, write, comparesTexts: true })

  async function store(text: string): Promise<boolean> {
    if (stored.state === 'failed' && !(await confirmOverwrite())) return false
    const reply = await saves.save(text)
    if (!reply) return false
    if (isRefused(reply)) {
      const refusal = new Refusal(reply)
      // Without a session the page asks its user to sign in again.
      if (reply.nosession) tellFailure(refusal)
      else await alertBox(refusal.message)
      return false
    }
    stored.state = 'ok'
    toast.done('保存成功')
    stored.notice = reply.notice ?? stored.notice
    return true
  }

  const stored: StoredDocument = reactive<StoredDocument>({
    state: 'loading',
    fault: '',
    notice: '',
    isSaving: false,
    get stamp() {
      return saves.stamp
    },
    get isInDoubt() {
      return saves.isInDoubt
    },

    async load() {
      stored.state = 'loading'
      saves.loaded({})
      try {
        const found = await read()
        saves.loaded(found)
        stored.notice = found.notice ?? ''
        show(found.text)
        stored.state = 'ok'
      } catch (error) {
        console.error(error)
        stored.fault = failureText(error)
        stored.state = 'failed'
      }
    },

    async save(text) {
      if (stored.isSaving || stored.state === 'loading') return false
      stored.isSaving = true
      try {
        return await store(text)
      } finally {
        stored.isSaving = false
      }
    },

    saved(text) {
      saves.loaded({ text })
      stored.state = 'ok'
    },
  })

  function show(text: string): void {
    try {
      take(text)
    } catch (error) {
      console.error(error)
      throw new TransportError('garbled')
    }
  }

  return stored
}
