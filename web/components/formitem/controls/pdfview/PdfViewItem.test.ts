// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import FormItem from '../../FormItem.vue'
import { show } from '../../item/testing'

vi.mock('@/lib/messages')
vi.mock('@/components/widgets/zolvapdf', () => ({
  PdfView: ({ config }: { config: ControlDescriptor }) => String(config.url),
}))

test('the script chooses the file of the record on the page', async () => {
  const host = formHost()
  host.data.keyid = 'A'
  const showevent = "config.url = this.form.data.keyid + '.pdf'"
  const page = show(host, FormItem, { config: { type: 'pdfview', showevent }, formdata: host.data })
  await vi.waitFor(() => expect(page.textContent).toBe('A.pdf'), 5000)
  host.data.keyid = 'B'
  await vi.waitFor(() => expect(page.textContent).toBe('B.pdf'))
})
