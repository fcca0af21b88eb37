import { device } from '@shell/device'
import { settings } from '@shell/lib/settings'

/** Sends the first picture to the recognition service. What it reads goes to the log alone. */
export async function readInvoice(): Promise<void> {
  const [picture] = await device.media.pickPictures({ camera: true, compressed: true })
  if (!picture) return
  const image = await device.files.readBase64(picture)
  const request = { image, type: 9, token: settings.invoiceToken }
  const { body } = await device.net.request('POST', settings.invoiceUrl, request, 'json')
  console.info('发票', body)
}
