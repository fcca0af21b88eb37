import { pathOf } from '../files'

/** A picture that nobody had to take, with the time on it. */
export async function drawPicture(): Promise<string | undefined> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 640 })
  const pen = canvas.getContext('2d')
  if (pen) {
    pen.fillStyle = '#1f5fd0'
    pen.fillRect(0, 0, 480, 640)
    pen.fillStyle = '#fff'
    pen.font = '32px sans-serif'
    pen.fillText(new Date().toLocaleTimeString(), 40, 320)
  }
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg'))
  return blob ? pathOf(blob, 'photo.jpg') : undefined
}
