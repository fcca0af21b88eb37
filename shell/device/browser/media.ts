/*
 * Gets photos, pictures and videos from the user as paths made by `pathOf`, and shows pictures by
 * their paths. A photo comes through a file input where the browser knows `capture`, and otherwise
 * through a camera view laid over the page. Either way the result is undefined when the user backs
 * out.
 */
import { showNotify } from 'vant'
import type { Media } from '../types'
import { pathOf } from './files'
import { getLang } from './language'
import { showOverlay } from './overlay'
import { part } from './parts'

/** A phone's browser takes `capture` for its camera. Others would offer any file from the disk. */
const opensCamera = 'capture' in HTMLInputElement.prototype

/**
 * Neither part is marked heavy, so `loadParts` fetches both ahead of their first use.
 */
const loadCamera = part(() => import('./PhotoView.vue'))
const loadPreview = part(() => import('./preview'))

export const media: Media = {
  async takePhoto() {
    if (opensCamera) return (await pick({ accept: 'image/*', capture: true }))[0]
    const { default: PhotoView } = await loadCamera()
    return showOverlay(PhotoView, 'onTaken')
  },
  async pickPictures({ count = 6 } = {}) {
    // A file input can't limit how many files are chosen, so the limit is applied afterwards: of
    // eight pictures with a count of 6, the first six are returned and the user is told.
    const pictures = await pick({ accept: 'image/*', multiple: count > 1 })
    if (pictures.length > count) {
      const message = getLang('最多选择{0}张图片，多出的没有添加').replace('{0}', String(count))
      showNotify({ type: 'warning', message })
    }
    return pictures.slice(0, count)
  },
  async pickVideo(from) {
    return (await pick({ accept: 'video/*', capture: from === 'camera' }))[0]
  },
  preview(paths, start = 0) {
    loadPreview().then(
      ({ showPictures }) => showPictures(paths, start),
      ({ message }: Error) => showNotify({ type: 'warning', message: getLang(message) }),
    )
  },
}

/** On a phone the browser itself offers camera and album; `capture` leads straight to the camera. */
function pick(wanted: { accept: string; capture?: boolean; multiple?: boolean }): Promise<string[]> {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: wanted.accept, multiple: wanted.multiple ?? false })
  // `environment` asks for the camera that faces away from the user.
  if (wanted.capture) input.setAttribute('capture', 'environment')
  return new Promise((resolve) => {
    // Closing the dialog without a choice fires no `change`, so without this the promise would
    // stay open.
    input.addEventListener('cancel', () => resolve([]))
    input.addEventListener('change', () => {
      resolve([...(input.files ?? [])].map((file) => pathOf(file, file.name)))
    })
    input.click()
  })
}
