// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, expect, test, vi } from 'vitest'
import { confirm, loading, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { confirmLeaving, edits, leaveFor } from '@/components/host/edits'
import { record } from '@/components/host/record'
import { save } from '@/components/host/save'
import { fakeHost, show } from '@/components/host/testing'
import OfficeEditor from './OfficeEditor.vue'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
afterEach(() => void vi.useRealTimers())

let seed = 11
/**
 * The fixed seed makes the walk draw the same numbers on each run, so a failure can be repeated.
 * An added or moved call shifts all later draws. Products stay below 2^53, so the arithmetic is
 * exact.
 */
const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below
const after = (time: number) => new Promise((resolve) => setTimeout(resolve, time))

/** Stores records with a document each. Answers may be late, and questions or answers get lost. */
function slowServer() {
  const records = new Map<string, { stamp: number; text: string; seen: string }>()
  /** The records that edits became. */
  const keys = new Map<string, string>()
  const uploads: { key: string; text: string; former: string }[] = []

  // Fate 0 loses the question before the work is done, fate 1 loses the answer after it: the
  // caller sees the same error, but only the second has changed the server. Three of four
  // questions arrive within 80 ms, the others within 3 seconds.
  async function answer<Answer>(work: () => Answer): Promise<Answer> {
    const fate = random(15)
    await after(random(4) ? random(80) : random(3000))
    if (fate === 0) throw new TransportError('lost')
    const done = work()
    await after(random(60))
    if (fate === 1) throw new TransportError('lost')
    return done
  }
  function recordOf(key: unknown) {
    const found = records.get(String(key))
    if (!found) throw new Error(`Nobody has stored ${String(key)}`)
    return found
  }

  const operations: Record<string, (asked: Record<string, string>) => unknown> = {
    sysrun_voucherdata: ({ key }) => ({
      data: { head: key ? [{ zolva_timstamp: String(recordOf(key).stamp) }] : [] },
    }),
    sysrun_savevodata({ head = '', editkey = '' }) {
      const { keyid, zolva_timstamp } = JSON.parse(head) as Record<string, string>
      // A new record whose answer was lost is sent again without a key. Its edit key then finds
      // the first one: K0 stays K0 instead of a second record K1.
      const key = keyid || (keys.get(editkey) ?? `K${records.size}`)
      keys.set(editkey, key)
      const { text = '', seen = '', stamp = 0 } = records.get(key) ?? {}
      // Each save raises the stamp, so a page that holds stamp 1 of a record now at 2 is refused.
      if (keyid && zolva_timstamp !== String(stamp)) throw new Error('changed')
      records.set(key, { text, seen, stamp: stamp + 1 })
      return { KeyID: key }
    },
    sysrun_checkvodocument: ({ key }) => (recordOf(key).text ? '1' : '0'),
  }
  vi.mocked(callOperation).mockImplementation((name, asked) =>
    answer(() => ({ bsuc: true, result: operations[name]?.(asked as Record<string, string>) })),
  )
  vi.spyOn(window, 'fetch').mockImplementation(async (address, { body } = {}) => {
    const key = new URL(String(address)).searchParams.get('key') ?? ''
    const found = recordOf(key)
    // Noted when the server answers: a lost question leaves `seen` alone, a lost answer does not.
    if (!body) return answer(() => new Response((found.seen = found.text)))
    const text = await ((body as FormData).get('docfile') as File).text()
    return answer(() => {
      // Refuses to overwrite a text that came after the last one read or uploaded: with "4 of K0"
      // seen and "colleague 2" stored, the upload fails. An empty `seen` lets it through.
      if (found.seen && found.seen !== found.text) return new Response('{"bsuc":0,"msg":"changed"}')
      uploads.push({ key, text, former: found.text })
      found.text = found.seen = text
      return new Response('{"bsuc":1}')
    })
  })
  return { records, keys, uploads }
}

/** A form that its reader may leave and come back to: both have a document control of the same name. */
function newPage() {
  const host = fakeHost([edits, record, save], {
    formid: 'order_form',
    voucherinfo: { ...fakeHost([]).voucherinfo, voucherno: 'order' },
    savesonce: true,
    isapproving: false,
    formError: [],
    setRules: vi.fn(),
    checkValidate: () => true,
    clearValidate: vi.fn(),
    setApproveInfo: vi.fn(),
    setButtonStatus: vi.fn(),
    getApproveData: () => Promise.resolve(),
  })
  const page = show(host, OfficeEditor, { config: { name: 'doc', savemode: 'blob', docfield: 'bdoc' } })
  return { host, page, written: '' }
}

// Walks through 500 random acts on two pages that share a server. After an act, text that has gone
// from the page must have been uploaded at some time, or its writer told during that act. At the
// end each upload must lie under the record it was written for.
test('what was written into a document is stored under its own record, or its writer is told', async () => {
  vi.useFakeTimers()
  let masks = 0
  vi.mocked(loading).mockImplementation(() => {
    masks++
    return { tell: vi.fn(), close: () => void masks-- }
  })
  vi.mocked(confirm).mockResolvedValue(true)
  const { records, keys, uploads } = slowServer()
  const pages = [newPage(), newPage()] as const
  const wait = (time: number) => vi.advanceTimersByTimeAsync(time)
  const calls = (...spoken: (typeof confirm | typeof toast.done)[]) =>
    spoken.reduce((sum, say) => sum + vi.mocked(say).mock.calls.length, 0)
  const told = () => calls(confirm, toast.warning, toast.failure)
  const done = () => calls(toast.done)
  const isStored = (text: string) => !text || uploads.some((upload) => upload.text === text)

  let here = pages[0]
  const acts: Record<string, () => unknown> = {
    async begin() {
      if (!here.host.hasEntries() || (await confirmLeaving(here.host))) here.host.beginEdit('add')
    },
    edit: () => here.host.data.keyid && here.host.beginEdit('edit'),
    giveUp: async () => (await confirmLeaving(here.host)) && leaveFor(here.host, here.host.oldkeyid),
    async save() {
      const { host, written } = here
      if (host.vostate === 'browse') return
      const [doneBefore, toldBefore] = [done(), told()]
      await host.saveVoucher()
      // Success may be claimed only for text that was uploaded. Once a warning, failure or
      // question has appeared, the writer knows, and nothing is demanded here.
      if (done() > doneBefore && told() === toldBefore) expect(isStored(written)).toBe(true)
    },
    load: () => records.size && here.host.loadVoucherData([...records.keys()][random(records.size)] ?? ''),
    reload: () => here.host.loadVoucherData(String(here.host.data.keyid ?? '')),
    colleague() {
      const found = records.get(String(here.host.data.keyid))
      // Changes the server at once, without delay or loss. `seen` stays behind and the stamp moves
      // on, so both the upload and the save of a page with the older version are refused.
      if (found) Object.assign(found, { text: `colleague ${found.stamp}`, stamp: found.stamp + 1 })
    },
    async script() {
      // It loads, changes and saves at once.
      await acts.load?.()
      // Keeps the save below from asking for text that the load replaced. The main loop still
      // checks that text, having read it before the act.
      here.written = ''
      acts.edit?.()
      await acts.save?.()
    },
    async turn() {
      await wait(5000)
      here = pages[random(2)] ?? here
    },
  }
  /** People wait for masks, and for the document that follows its record. */
  async function finished(work: unknown): Promise<void> {
    let isBusy = true
    const ended = Promise.resolve(work).finally(() => (isBusy = false))
    // Fake time moves only here, so the act cannot simply be awaited: its timers would never fire.
    do await wait(random(3) ? 100 : 5000)
    while (isBusy || masks)
    await ended
    await wait(600)
  }

  for (let step = 0; step < 500; step++) {
    const { host, page, written } = here
    const toldBefore = told()
    const isWritten = written && host.vostate !== 'browse' && random(2)
    const [name = '', act] = isWritten
      ? ['save', acts.save]
      : (Object.entries(acts)[random(Object.keys(acts).length)] ?? [])
    await finished(act?.())
    // After a turn, `written` belongs to the page left behind. It keeps its text and is checked
    // when the walk acts there again.
    if (here.host !== host) continue
    page.querySelector('button')?.click()
    await wait(0)
    const area = page.querySelector('textarea')
    if (written !== area?.value) {
      // `isStored` looks at all uploads so far, which works because the step number makes each
      // written text unique.
      const isKnown = isStored(written) || told() > toldBefore
      expect(isKnown, `${name} took "${written}" away`).toBe(true)
      here.written = ''
    }
    if (!area || area.readOnly || !random(3)) continue
    // The text carries its record: "12 of K3", or the edit key while the record has no key. The
    // input event is sent by hand, since setting `value` fires none.
    here.written = area.value = `${step} of ${String(host.data.keyid || host.editkey)}`
    area.dispatchEvent(new Event('input'))
  }
  for (const { key, text, former } of uploads) {
    // An edit key is translated to the key its record got; a text without " of " counts as
    // belonging where it lies.
    const of = text.split(' of ')[1] ?? key
    expect([text, keys.get(of) ?? of]).toEqual([text, key])
    // Nobody empties a document here: that would be a new one in its place.
    expect(text || former).toBe(text)
  }
  // Without this, a walk that hardly stored anything would pass, as the loop above would have
  // little to check.
  expect(uploads.length).toBeGreaterThan(30)
})
