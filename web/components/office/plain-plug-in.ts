import { reactive } from 'vue'
import { latest } from '@common/latest'
import { readPlainText } from '@common/plain-text'
import { fetchFile, MissingFile } from '@/lib/files/fetch'
import { formOf } from '@/lib/files/send'
import { failureText } from '@/lib/request/failure'
import { tokenHeader } from '@/lib/request/http'
import type { OfficePlugIn } from './plug-in'

/** The document that the plain editor shows. */
export interface PlainDocument {
  text: string
  isOpen: boolean
  isReadOnly: boolean
  mayCopy: boolean
  /** Why the document can't be shown. */
  fault: string
}

/**
 * Stands in for the office plug-in where people don't have it: edits plain texts, and really loads and sends them. A
 * document of any other kind is not opened, so that nothing overwrites it.
 */
export function plainPlugIn(name: string): { document: PlainDocument; members: OfficePlugIn } {
  const document = reactive<PlainDocument>({
    text: '',
    isOpen: false,
    isReadOnly: false,
    mayCopy: true,
    fault: '',
  })
  const show = (text?: string, fault = '') =>
    Object.assign(document, { text: text ?? '', isOpen: text !== undefined, fault })
  /** Whoever asks hears the answer, even when the page has another listener by then. */
  const listener = (event: string) => {
    const callback: unknown = Reflect.get(window, `${event}_${name}`)
    return (...values: unknown[]) => {
      if (typeof callback === 'function') Reflect.apply(callback, window, values)
    }
  }
  /** What arrives for an earlier document is dropped. */
  const openings = latest()

  async function open(address: string): Promise<void> {
    const run = openings.start()
    const [tellOpened, tellLost] = [listener('documentopened'), listener('documentlost')]
    show()
    try {
      const text = await readText(address)
      if (run.isStale()) return
      show(text)
      tellOpened()
    } catch (error) {
      if (run.isStale()) return
      const isMissing = error instanceof MissingFile
      show(undefined, isMissing ? '' : failureText(error))
      tellLost(isMissing)
    }
  }

  /** What is on its way, by its address: an earlier copy that comes late would overwrite the next one. */
  const sendings = new Map<string, AbortController>()

  async function send(address: string, part: string, fileName: string): Promise<void> {
    const tell = listener('savetourl')
    const file = new File([document.text], `${fileName || 'document'}.txt`, { type: 'text/plain' })
    sendings.get(address)?.abort()
    const sending = new AbortController()
    sendings.set(address, sending)
    try {
      const { signal } = sending
      const body = formOf({ [part]: file })
      const answer = await fetch(address, { method: 'POST', body, headers: tokenHeader(address), signal })
      tell(0, answer.status, await answer.text())
    } catch {
      if (!sending.signal.aborted) tell(0, 0, '')
    }
  }

  const members: OfficePlugIn = {
    ToolBars: true,
    Menubar: true,
    FileSave: true,
    get IsNoCopy() {
      return !document.mayCopy
    },
    set IsNoCopy(isForbidden) {
      document.mayCopy = !isForbidden
    },
    OpenFromURL: (address) => void open(address),
    CreateNew() {
      openings.cancel()
      show('')
      listener('documentopened')()
    },
    SetReadOnly: (isReadOnly) => (document.isReadOnly = isReadOnly),
    EnterRevisionMode: () => undefined,
    SaveToURL(address, part, _parameters, fileName) {
      if (document.isOpen) void send(address, part, fileName)
    },
    close() {
      openings.cancel()
      show()
    },
  }
  return { document, members }
}

async function readText(address: string): Promise<string> {
  const text = readPlainText(new Uint8Array(await (await fetchFile(address)).arrayBuffer()))
  if (text === undefined) throw new Error('没有安装文档插件，只能打开文本文件')
  return text
}
