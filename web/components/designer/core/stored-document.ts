import { reactive } from 'vue'
import type { OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { alertBox, confirmRisk, toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'

/** What one page edits and saves as a whole: a component, a style sheet, a library, a flow. */
export interface StoredDocument {
  /** "failed": what is stored could not be read, and a save would replace it. */
  state: 'loading' | 'ok' | 'failed'
  fault: string
  isSaving: boolean
  /** Hands the stored text to the page; never rejects. */
  load(): Promise<void>
  /**
   * Stores a text under a mask, and asks before that replaces what this page has not seen. Gives whether the server has
   * it; why not, the user has read.
   */
  save(text: string): Promise<boolean>
  /** For a page that knows without loading what is stored. */
  saved(text: string): void
}

interface DocumentStore {
  read(): Promise<string>
  /** Shows the stored text; one that it can't read makes it throw. */
  take(text: string): void
  write(text: string): Promise<OpReply>
}

export const confirmOverwrite = (): Promise<boolean> =>
  confirmRisk('原有内容加载失败，保存会覆盖服务器上的内容，确认保存吗？')

export const confirmReplace = (): Promise<boolean> =>
  confirmRisk('打开后已有人保存过该内容，继续保存会覆盖其修改，确认覆盖吗？')

export function createStoredDocument({ read, take, write }: DocumentStore): StoredDocument {
  /** The stored text, as far as this page knows. */
  let known = ''
  /** What was sent since then without an answer: it may have arrived all the same. */
  const unanswered = new Set<string>()

  /** "changed": somebody else has saved meanwhile, and nothing was sent. */
  const send = (text: string, mayReplace: boolean) =>
    withBusy('数据保存中...', async () => {
      try {
        // Without this answer nobody could tell what the save would replace.
        const current = mayReplace ? known : await read()
        if (current !== known && !unanswered.has(current)) return 'changed'
        unanswered.add(text)
        accepted(await write(text))
        return 'saved'
      } catch (error) {
        if (error instanceof Refusal) return error
        throw error
      }
    })

  async function store(text: string): Promise<boolean> {
    const isUnread = stored.state === 'failed'
    if (isUnread && !(await confirmOverwrite())) return false
    let outcome = await send(text, isUnread)
    if (outcome === 'changed' && (await confirmReplace())) outcome = await send(text, true)
    if (outcome instanceof Refusal) {
      // Without a session the page asks its user to sign in again.
      if (outcome.reply.nosession) tellFailure(outcome)
      else await alertBox(outcome.message)
    }
    if (outcome !== 'saved') return false
    stored.saved(text)
    toast.done('保存成功')
    return true
  }

  const stored: StoredDocument = reactive<StoredDocument>({
    state: 'loading',
    fault: '',
    isSaving: false,

    async load() {
      stored.state = 'loading'
      try {
        known = await read()
        unanswered.clear()
        show(known)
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
      known = text
      unanswered.clear()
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
