import { useZIndex } from 'element-plus/es/hooks/use-z-index/index'
import 'element-plus/theme-chalk/el-loading.css'
import { afterClick } from './after-click'
import { holdKeyboard } from './keyboard-hold'
import './mask.css'

export interface Mask {
  /** Changes what the user reads meanwhile. */
  tell(text: string): void
  close(): void
}

interface OpenMask {
  text: string
  zIndex: number
}

declare global {
  interface Window {
    /** What covers the page while it works. Pages around it look here too. */
    openMasks?: OpenMask[]
  }
}

const openMasks: OpenMask[] = []
let cover: HTMLElement | undefined
/** Where boxes ask the user something. */
const questions: number[] = []

export const isUserAsked = (): boolean => questions.length > 0

/** For whatever shows a box that waits for the user: no mask covers it. */
export async function asked<Answer>(showBox: () => Promise<Answer>): Promise<Answer> {
  const place = useZIndex().nextZIndex()
  questions.push(place)
  try {
    return await showBox()
  } finally {
    questions.splice(questions.indexOf(place), 1)
  }
}

/** Where a mask covers all that is open now, but for boxes that wait for the user. */
export const placeForMask = (): number => Math.min(useZIndex().nextZIndex(), ...questions)

/**
 * Covers the page until it is closed, for the mouse and for the keyboard; what lies above its place can be used, such as
 * all that opens later. Masks may overlap: the page is free again when the last one has closed.
 */
export function mask(text: string, zIndex = placeForMask()): Mask {
  const mine = { text, zIndex }
  openMasks.push(mine)
  window.openMasks = openMasks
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
  const newest = openMasks.at(-1)
  if (newest) {
    cover ??= document.body.appendChild(makeCover())
    letPressEnd(cover)
    cover.style.zIndex = String(Math.max(...openMasks.map(({ zIndex }) => zIndex)))
    cover.querySelector('p')?.replaceChildren(newest.text)
  } else {
    cover?.remove()
    cover = undefined
  }
  holdKeyboard(cover)
}

/** Whoever was pressing a button when the mask came has pressed it. */
function letPressEnd({ style }: HTMLElement): void {
  style.pointerEvents = 'none'
  afterClick(() => (style.pointerEvents = ''))
}

/** It has the look of the kit's own, which fades away and takes the user's clicks for a third of a second more. */
function makeCover(): HTMLElement {
  const element = document.createElement('div')
  element.className = 'el-loading-mask is-fullscreen page-mask'
  element.innerHTML = `<div class="el-loading-spinner" role="status">
    <svg class="circular" viewBox="0 0 50 50"><circle class="path" cx="25" cy="25" r="20" fill="none" /></svg>
    <p class="el-loading-text"></p>
  </div>`
  return element
}
