import { showNotify } from 'vant'
import type { Media } from '../types'
import { pathOf } from './files'
import { played } from './played'

export const media: Media = {
  async takePhoto() {
    return (await pick({ accept: 'image/*', capture: true }))[0]
  },
  async pickPictures({ count = 6 } = {}) {
    const pictures = await pick({ accept: 'image/*', multiple: count > 1 })
    if (pictures.length > count)
      showNotify({ type: 'warning', message: `最多选择${count}张图片，多出的没有添加` })
    return pictures.slice(0, count)
  },
  async pickVideo(from) {
    return (await pick({ accept: 'video/*', capture: from === 'camera' }))[0]
  },
  preview(paths, start = 0) {
    void import('./preview').then(({ showPictures }) => showPictures(paths, start))
  },
}

/** On a phone the browser itself offers camera and album; `capture` leads straight to the camera. */
function pick(wanted: { accept: string; capture?: boolean; multiple?: boolean }): Promise<string[]> {
  if (played.hasTestPictures && wanted.accept === 'image/*') return drawPicture()
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: wanted.accept, multiple: wanted.multiple ?? false })
  if (wanted.capture) input.setAttribute('capture', 'environment')
  return new Promise((resolve) => {
    input.addEventListener('cancel', () => resolve([]))
    input.addEventListener('change', () => {
      resolve([...(input.files ?? [])].map((file) => pathOf(file, file.name)))
    })
    input.click()
  })
}

async function drawPicture(): Promise<string[]> {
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
  return blob ? [pathOf(blob, 'photo.jpg')] : []
}
