import { requestFaults } from '@common/request-faults'
import { device } from '@shell/device'
import { settings } from '@shell/lib/settings'

/** Sends the first picture to the recognition service. What it reads goes to the log alone. */
export async function readInvoice(): Promise<void> {
  const pictures = await device.media.pickPictures({ camera: true, compressed: true })
  if (!pictures[0]) return
  const image = await device.files.readBase64(pictures[0]).finally(() => device.files.release(pictures))
  const request = { image, type: 9, token: settings.invoiceToken }
  const { body } = await device.net
    .request('POST', settings.invoiceUrl, request, { format: 'json' })
    .catch((cause: unknown) => Promise.reject(new Error(requestFaults.lost, { cause })))
  console.info('发票', body)
}
