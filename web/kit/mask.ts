import { useZIndex } from 'element-plus/es/hooks/use-z-index/index'
import 'element-plus/theme-chalk/el-loading.css'
import './mask.css'

export interface Mask {
  /** Changes what the user reads meanwhile. */
  tell(text: string): void
  close(): void
}

const openMasks: { text: string }[] = []
let cover: HTMLElement | undefined

/** Covers the page until it is closed. Masks may overlap: the page is free again when the last one has closed. */
export function mask(text: string): Mask {
  const mine = { text }
  openMasks.push(mine)
  showNewestMask()
  return {
    tell(newer) {
      mine.text = newer
      showNewestMask()
    },
    close() {
      const place = openMasks.indexOf(mine)
      if (place < 0) return
      openMasks.splice(place, 1)
      showNewestMask()
    },
  }
}

function showNewestMask(): void {
  const text = openMasks.at(-1)?.text
  if (text === undefined) {
    cover?.remove()
    cover = undefined
    return
  }
  cover ??= document.body.appendChild(makeCover())
  cover.querySelector('p')?.replaceChildren(text)
}

/** It has the look of the kit's own, which fades away and takes the user's clicks for a third of a second more. */
function makeCover(): HTMLElement {
  const element = document.createElement('div')
  element.className = 'el-loading-mask is-fullscreen page-mask'
  element.style.zIndex = String(useZIndex().nextZIndex())
  element.innerHTML = `<div class="el-loading-spinner" role="status">
    <svg class="circular" viewBox="0 0 50 50"><circle class="path" cx="25" cy="25" r="20" fill="none" /></svg>
    <p class="el-loading-text"></p>
  </div>`
  return element
}
