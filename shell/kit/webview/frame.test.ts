// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { store } from '@shell/lib/storage'
import { isFromOurPage, openView } from './frame'

const base = 'https://server/erp/'

/** A window as others see it: those of another origin don't tell where they are. */
function page(address: string, outer?: Window): Window {
  // Reading `href` of an undefined location throws, as it does for a real window of another
  // origin, so `addressOf` ends up with an empty text.
  const own = { location: address ? { href: address } : undefined }
  // A top window is its own parent, which is where the climb in `isInside` ends.
  return Object.assign(own, { parent: outer ?? own }) as unknown as Window
}

const app = page('https://server/shell/')
const ours = page(`${base}zolva/go.htm`, app)
const foreign = page('', app)

beforeEach(() => store('hosturl', base))

// Columns: source, origin, shown page, expected answer. An undefined shown page stands for the
// source itself. Where the shown page can't be read, only that very window is heard, and only
// under the server's origin.
test.each([
  ['the shown page', ours, 'https://server', ours, true],
  ['a page inside it', page(base, ours), 'https://server', ours, true],
  ['a foreign page inside it', page('', ours), 'https://evil', ours, false],
  ['another page of the server', page(base, app), 'https://server', ours, false],
  ['a page beside the base address', page('https://server/x', app), 'https://server', undefined, false],
  ['a foreign page', foreign, 'https://evil', foreign, false],
  ['our page inside a foreign one', page(base, foreign), 'https://server', foreign, false],
  ['a page without an origin', foreign, 'null', foreign, false],
  ['the server under an origin of its own', foreign, 'https://server', foreign, true],
  ['a page that has closed', { parent: null } as unknown as Window, 'https://server', ours, false],
])('%s may send the app a call or not', (_, source, origin, shown, isHeard) => {
  expect(isFromOurPage(source, origin, shown ?? source)).toBe(isHeard)
})

test('without a server address nobody is heard', () => {
  store('hosturl', '')
  expect(isFromOurPage(ours, '', ours)).toBe(false)
  expect(isFromOurPage(ours, 'https://server', ours)).toBe(false)
})

test('a page elsewhere to which ours has led is there, the browser’s page about a failure is not', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const onLoad = vi.fn()
  const holder = document.createElement('div')
  // `load` expects to be able to read an address of the app's own origin, so an unreadable window
  // there makes it ask the server.
  openView(holder, { onMessage: vi.fn(), onLoad }).load(`${location.origin}/form`)
  const frame = holder.querySelector('iframe')
  // The frame exists only after `load`, and its window is looked up anew at each load event, so
  // swapping it here is early enough.
  Object.defineProperty(frame, 'contentWindow', { value: foreign })
  const request = vi.spyOn(device.net, 'request').mockResolvedValue({ status: 200, body: '{}' })
  frame?.dispatchEvent(new Event('load'))
  await vi.waitFor(() => expect(onLoad).toHaveBeenLastCalledWith(true))
  // The window is as unreadable as before; only the failing request turns the answer to false.
  request.mockRejectedValue(new Error('offline'))
  frame?.dispatchEvent(new Event('load'))
  await vi.waitFor(() => expect(onLoad).toHaveBeenLastCalledWith(false))
})
