// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import FormItem from '../../FormItem.vue'
import { show } from '../../item/testing'

vi.mock('@/lib/messages')
// Stands in for the real viewer and draws the url as text, so the text of the page tells which
// file was chosen.
vi.mock('@/components/widgets/zolvapdf', () => ({
  PdfView: ({ config }: { config: ControlDescriptor }) => String(config.url),
}))

test('the script chooses the file of the record on the page', async () => {
  const host = formHost()
  host.data.keyid = 'A'
  const showevent = "config.url = this.form.data.keyid + '.pdf'"
  // The form data is the host's own data object, so changing keyid there moves the control to
  // another record.
  const page = show(host, FormItem, { config: { type: 'pdfview', showevent }, formdata: host.data })
  // The longer limit leaves time for the code that is loaded on first use.
  await vi.waitFor(() => expect(page.textContent).toBe('A.pdf'), 5000)
  host.data.keyid = 'B'
  await vi.waitFor(() => expect(page.textContent).toBe('B.pdf'))
})

test('a script that answers late leaves the file of the record on the page', async () => {
  // Keeps every question open until the test answers it, which lets the answers come in any order.
  const asked: { key: string; answer: () => void }[] = []
  const ask = (key: string) => new Promise<void>((answer) => asked.push({ key, answer }))
  const host = formHost({ ask } as never)
  host.data.keyid = 'A'
  // The key is read before the wait, so a late run writes the file of the record it was started
  // for, not of the one on the page.
  const showevent = "const key = this.form.data.keyid; await this.form.ask(key); config.url = key + '.pdf'"
  const page = show(host, FormItem, { config: { type: 'pdfview', showevent }, formdata: host.data })
  // Its code is there already, unlike in the test above.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  host.data.keyid = 'B'
  await vi.waitFor(() => expect(asked).toHaveLength(2))
  // The second question is answered first, so B is shown while the run for A still waits.
  asked[1]?.answer()
  await vi.waitFor(() => expect(page.textContent).toBe('B.pdf'))
  asked[0]?.answer()
  // The late answer lets the run for A write A.pdf. The control then runs the script once more for
  // the record on the page, hence a third question, again for B.
  await vi.waitFor(() => expect(asked.map(({ key }) => key)).toEqual(['A', 'B', 'B']))
  asked[2]?.answer()
  await vi.waitFor(() => expect(page.textContent).toBe('B.pdf'))
})
