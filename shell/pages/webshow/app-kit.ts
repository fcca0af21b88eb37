import { device } from '@shell/device'
import { askUser } from '@shell/kit/ask-user'
import { back } from '@shell/kit/pages'
import { events, type AppEvent } from '@shell/lib/events'
import { getLang } from '@shell/lib/language'
import { showLoading, tellFailure, toast } from '@shell/lib/toast'

interface Outcome<Result> {
  success?: (result: Result) => void
  fail?: (error: unknown) => void
}

/**
 * What call texts know as `app`. Those of the web client stand in `common/bridge.ts`; a company's own scripts may need
 * more, which has its place here. `goBack` closes the page that the text came from, and
 * `holdFile` lets go of a file with it.
 */
export const createAppKit = (goBack: () => void, holdFile: (path: string) => void) => ({
  downloadFile({ url, ...outcome }: { url: string } & Outcome<{ statusCode: number; tempFilePath: string }>) {
    end(outcome, async () => {
      const hide = showLoading(getLang('正在打开文件…'))
      const { status, path } = await device.files.download(url).finally(hide)
      holdFile(path)
      if (status >= 400) throw new Error(getLang('文件下载失败'))
      return { statusCode: status, tempFilePath: path }
    })
  },
  openDocument({ filePath, showMenu, ...outcome }: { filePath: string; showMenu?: boolean } & Outcome<void>) {
    end(outcome, async () => {
      const show = () => device.files.openDocument(filePath, { showMenu })
      if (!(await show()) && (await askUser('文件已准备好，是否打开？', { yes: '打开' }))) await show()
    })
  },
  $emit: (name: string, payload?: unknown) => events.emit(name as AppEvent, payload),
  navigateBack: goBack,
  showToast: ({ title }: { title: string }) => toast.note(title),
  /** Without a result when the user closes the scanner. */
  scanCode(outcome: Outcome<{ result: string | undefined }> = {}) {
    end(outcome, async () => ({ result: await device.scanner.scan() }))
  },
  getStorage: (key: string) => device.storage.get(key),
  setStorage: (key: string, value: string) => device.storage.set(key, value),
  removeStorage: (key: string) => device.storage.remove(key),
})

export type AppKit = ReturnType<typeof createAppKit>

function end<Result>({ success, fail = tellFailure }: Outcome<Result>, work: () => Promise<Result>): void {
  work().then(success, fail)
}

const opening = 60_000
const releaseLater = (path: string) => void device.clock.after(opening, () => device.files.release([path]))

/** Functions that a text leaves behind find the kit by this name. They may outlive their page. */
Reflect.set(globalThis, 'zolvaAppKit', createAppKit(back, releaseLater))
