/*
 * Runs the page that shows the one PDF named in its address. The module code sets up theme,
 * language and worker, then starts open(), which loads the file and hands it to show(). From there
 * the viewer's events take over: pagesinit unlocks the tools, later ones refresh page number and
 * zoom. tell() is the shared switch: a message locks the page field and the buttons, an empty text
 * frees them. Without a file, or after a failed load, the message stays and so does the lock.
 */
import '@/kit/theme/index.css'
import 'pdfjs-dist/legacy/web/pdf_viewer.css'
import './viewer.css'
import './with-resolvers'
// The legacy build also runs in the web views of older phones.
import {
  getDocument,
  getPdfFilenameFromUrl,
  GlobalWorkerOptions,
  PasswordResponses,
  type PDFDocumentProxy,
} from 'pdfjs-dist/legacy/build/pdf.mjs'
import { EventBus, PDFLinkService, PDFViewer } from 'pdfjs-dist/legacy/web/pdf_viewer.mjs'
import { dateLocale, getLang } from '@/lib/translation'
import { printPages } from './print'
import { readRequest } from './request'
import workerUrl from './worker?worker&url'

const pageInput = find('#page', HTMLInputElement)
const notice = find('#notice', HTMLElement)
const container = find('#container', HTMLDivElement)
/**
 * Collected before the download button may be removed below; a removed one stays in this list,
 * detached.
 */
const buttons = [...document.querySelectorAll<HTMLButtonElement>('header button')]

const eventBus = new EventBus()
const linkService = new PDFLinkService({ eventBus })
const viewer = new PDFViewer({ container, eventBus, linkService, removePageBorders: true })
linkService.setViewer(viewer)

document.body.className = localStorage.getItem('zolva_theme') || 'blue'
document.documentElement.lang = dateLocale()
document.title = getLang(document.title)
for (const name of ['title', 'aria-label']) {
  for (const element of document.querySelectorAll(`[${name}]`))
    element.setAttribute(name, getLang(element.getAttribute(name) ?? ''))
}
// Must be set before open() calls getDocument(), which starts the worker.
GlobalWorkerOptions.workerSrc = workerUrl
const { file, mayDownload } = readRequest(location.search)
if (!mayDownload) find('[data-do=download]', HTMLElement).remove()
// open() runs only up to its first await here, so the listeners further down are registered before
// any page arrives.
if (file) void open(file)
else tell(getLang('没有可以查看的文件'))

function find<T extends Element>(selector: string, type: new () => T): T {
  const element = document.querySelector(selector)
  if (!(element instanceof type)) throw new Error(`The page has no ${selector}`)
  return element
}

/** While there is something to tell, the tools rest. */
function tell(text: string): void {
  notice.textContent = text
  for (const control of [pageInput, ...buttons]) control.disabled = text !== ''
}

async function open(address: string): Promise<void> {
  const opening = getLang('正在打开文件…')
  tell(opening)
  const task = getDocument({
    url: address,
    // Any link can name the address: by this the server knows that it must not act for the user.
    httpHeaders: { Accept: 'application/pdf, */*' },
    cMapUrl: beside('cmaps/'),
    standardFontDataUrl: beside('standard_fonts/'),
    wasmUrl: beside('wasm/'),
    iccUrl: beside('iccs/'),
  })
  task.onProgress = ({ percent }: { percent: number }) => {
    // At 100 the message stays, since the tools must wait for pagesinit.
    if (percent < 100) tell(`${opening} ${percent}%`)
  }
  task.onPassword = (answer: (password: string) => void, reason: number) => {
    const wrong = reason === PasswordResponses.INCORRECT_PASSWORD
    const password = window.prompt(getLang(wrong ? '密码不正确，请重新输入' : '请输入打开文件的密码'))
    // Only a cancelled prompt gives null; an empty password is still passed on as an answer.
    if (password === null) void task.destroy()
    else answer(password)
  }
  try {
    show(await task.promise, address)
  } catch (error) {
    console.error(error)
    tell(getLang('文件无法打开：可能已被删除、没有权限或不是 PDF 文件'))
  }
}

function beside(folder: string): string {
  // Resolves against the page and drops its query: 'cmaps/' on /pdf/view.html?file=x becomes
  // /pdf/cmaps/, with the origin in front.
  return new URL(folder, location.href).href
}

function show(pdf: PDFDocumentProxy, address: string): void {
  viewer.setDocument(pdf)
  linkService.setDocument(pdf)
  find('#pages', HTMLElement).textContent = `/ ${pdf.numPages}`

  const commands: Record<string, () => unknown> = {
    back: () => viewer.previousPage(),
    next: () => viewer.nextPage(),
    smaller: () => viewer.decreaseScale(),
    larger: () => viewer.increaseScale(),
    fit: () => (viewer.currentScaleValue = 'page-width'),
    print: () => busy('正在准备打印…', () => printPages(pdf, find('#paper', HTMLElement))),
    download: () =>
      busy('正在准备下载…', async () => {
        // Addresses name attachments by their ids.
        const { contentDispositionFilename: name } = (await pdf.getMetadata()) as {
          contentDispositionFilename?: string
        }
        // The name the server sent wins; otherwise the address supplies it, as /files/a.pdf gives
        // a.pdf.
        keep(await pdf.getData(), name || getPdfFilenameFromUrl(address))
      }),
  }
  for (const button of buttons)
    button.addEventListener('click', commands[button.dataset.do ?? ''] ?? (() => {}))
}

async function busy(text: string, work: () => Promise<void>): Promise<void> {
  // Locks the tools for the whole run, so a second click can't start another print or download
  // meanwhile.
  tell(getLang(text))
  try {
    await work()
    tell('')
  } catch (error) {
    console.error(error)
    tell('')
    window.alert(getLang('操作失败，请重试'))
  }
}

function keep(content: Uint8Array, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob([new Uint8Array(content)], { type: 'application/pdf' }))
  link.download = name
  link.click()
  // The download may still be reading the URL after click() returns, so it is released a minute
  // later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

eventBus.on('pagesinit', () => {
  fit()
  tell('')
  showPage()
})
eventBus.on('pagechanging', showPage)
eventBus.on('scalechanging', ({ scale }: { scale: number }) => {
  find('#scale', HTMLElement).textContent = `${Math.round(scale * 100)}%`
})

function showPage(): void {
  pageInput.value = String(viewer.currentPageNumber)
}

pageInput.addEventListener('change', () => {
  // An empty field gives 0 and "2.5" is no integer; both are refused, and showPage() puts the
  // current number back.
  const wanted = Number(pageInput.value)
  if (Number.isInteger(wanted) && wanted >= 1 && wanted <= viewer.pagesCount)
    viewer.currentPageNumber = wanted
  showPage()
})

/** A scale such as "fit the width" follows the window. In a tab that is hidden, there is none to be had. */
function fit(): void {
  const scale = viewer.currentScaleValue || 'auto'
  // A numeric scale such as "1.25" was chosen by the user and is left alone; "page-width" gives
  // NaN and is assigned again, which makes the viewer measure anew.
  if (viewer.pagesCount && container.offsetParent && Number.isNaN(Number(scale)))
    viewer.currentScaleValue = scale
}
new ResizeObserver(fit).observe(container)
