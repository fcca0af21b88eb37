import { phoneViewName, type PageCall } from '@common/bridge'
import { isOurs, serverOrigin } from '@shell/lib/addresses'
import { getasync } from '@shell/lib/server'
import type { Call, ViewEvents, WebView } from './types'

/** How long a page of another origin may take to answer. */
const patience = 1000

/** A view for browsers: an inline frame in the given element. */
export function openView(holder: HTMLElement, { onMessage, onLoad }: ViewEvents): WebView {
  let frame: HTMLIFrameElement | undefined
  const page = () => frame?.contentWindow

  function hear({ source, origin, data }: MessageEvent): void {
    const sender = source as Window | null
    if (isFromOurPage(sender, origin, page()))
      onMessage(
        data,
        callTo(() => sender),
      )
  }
  addEventListener('message', hear)

  return {
    load(address) {
      frame?.remove()
      const own = document.createElement('iframe')
      frame = own
      own.name = phoneViewName
      own.src = address
      const isReadable = new URL(address, location.href).origin === location.origin
      own.addEventListener('load', async () => {
        // Nobody can read the browser's own page about a failure, nor a page elsewhere to which ours has led.
        const isThere = !isReadable || addressOf(page()) !== '' || (await hasServer())
        if (frame === own) onLoad(isThere)
      })
      holder.append(own)
    },
    call: callTo(page),
    close() {
      removeEventListener('message', hear)
      frame?.remove()
      frame = undefined
    },
  }
}

const hasServer = async () => !(await getasync('sysrun_date')).undecided

function addressOf(page: Window | null | undefined): string {
  try {
    return page?.location.href ?? ''
  } catch {
    return ''
  }
}

/** Of the server's pages, also those inside the shown one count, as long as that is one itself. */
export function isFromOurPage(
  source: Window | null,
  origin: string,
  shown: Window | null | undefined,
): boolean {
  if (!source || !shown || !origin || origin !== serverOrigin()) return false
  const address = addressOf(shown)
  return address ? isOurs(address) && isInside(source, shown) : source === shown
}

/** A page that has gone has no parent. */
function isInside(page: Window | null, outer: Window): boolean {
  return page === outer || (page !== null && page.parent !== page && isInside(page.parent, outer))
}

const callTo =
  (find: () => Window | null | undefined): Call =>
  async (object, member, args = []) => {
    const page = find()
    const address = addressOf(page)
    const isElsewhere = address ? !isOurs(address) : serverOrigin() === location.origin
    if (!page || isElsewhere) throw new Error('No page of the platform server is shown')
    if (!address) return ask(page, { object, member, args })
    const owner: unknown = Reflect.get(page, object)
    const operation: unknown = owner && Reflect.get(Object(owner), member)
    if (typeof operation !== 'function') throw new Error(`The page has no ${object}.${member}`)
    // The values become the page's own, as if they had been written in it.
    const { JSON: inPage } = page as Window & typeof globalThis
    return Reflect.apply(operation, owner, inPage.parse(JSON.stringify(args)) as unknown[])
  }

/** A page of another origin answers for itself, when it knows this app. */
function ask(page: Window, call: PageCall): Promise<unknown> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve, reject) => {
    const wait = setTimeout(() => reject(new Error('The page does not answer')), patience)
    port1.onmessage = ({ data }) => {
      clearTimeout(wait)
      resolve(data)
    }
    page.postMessage(call, serverOrigin(), [port2])
  }).finally(() => port1.close())
}
