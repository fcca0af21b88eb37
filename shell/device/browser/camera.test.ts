// @vitest-environment happy-dom
import { createApp, nextTick, ref, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import { translateBy } from './language'
import PhotoView from './PhotoView.vue'
import ScanView from './ScanView.vue'

const fault = ref('')
const track = ref({ getCapabilities: () => ({ torch: true }) })
vi.mock('./use-camera', () => ({ useCamera: () => ({ track, fault }) }))
// The failure text is Chinese on purpose, so a view that shows it without translating it is caught
// below.
vi.mock('./scanner', () => ({ loadDetector: () => Promise.reject(new Error('功能加载失败')) }))

test.each<[string, Component]>([
  ['a photo', PhotoView],
  ['a code', ScanView],
])('whoever takes %s reads it in their own language', async (_what, view) => {
  // Every text translates to the same word, so any Chinese character left on the page was never
  // passed through the translation.
  translateBy(() => 'English')
  const page = document.createElement('div')
  createApp(view, { closable: true }).mount(page)
  const shown = [page.innerHTML]
  page.querySelector<HTMLElement>('.photo-shutter')?.click()
  // A new object makes the ref count as changed, as if the camera had just started; the two ticks
  // let the rejected load and the redraw come through.
  track.value = { ...track.value }
  await nextTick()
  await nextTick()
  shown.push(page.innerHTML)
  expect(shown.join()).toContain('English')
  expect(shown.join()).not.toMatch(/[\u4e00-\u9fff]/)
})
