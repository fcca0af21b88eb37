import Quill, { type Parchment } from 'quill'

const gap = 4
/** Below a picture stands its size. */
const below = 20

/**
 * The module that draws the frame opens it only when it is told to, and leaves the keyboard where it is. Pictures keep
 * their shape: on phones there is less room for them.
 */
export const frameSettings = {
  embedTags: [],
  resolveEmbed: (_pressed: Element, event: Event) =>
    event instanceof CustomEvent ? (event.detail as Element) : null,
  __autoFocus: false,
  constraints: { lockAspectRatio: true },
}

/** The frame's module stores the size that it was dragged to, whatever the text has room for. */
export function storeShownSize(quill: Quill, picture: HTMLElement): void {
  const { width } = picture.style
  const size = { width: width.endsWith('px') ? `${picture.clientWidth}px` : width, height: '' }
  quill.formatText(quill.getIndex(Quill.find(picture) as Parchment.Blot), 1, size, 'user')
}

interface PictureFrame {
  /** Lays the frame around a picture, or takes it away. */
  show(picture: Element | undefined): void
  /** Whether something is part of the frame. */
  holds(place: EventTarget | null): boolean
  /** The panel for the picture's texts. */
  focusPanel(): void
  closePanel(): void
  /** Saves them if one of them is being written. */
  savePanel(place: EventTarget | null): boolean
}

/** The frame over the editor's text that resizes a picture. */
export function pictureFrame(text: HTMLElement): PictureFrame {
  let framed: Element | undefined
  const frame = () => text.parentElement?.querySelector<HTMLElement>('#editor-resizer')

  return {
    show(picture) {
      // The module closes its frame at a press elsewhere, and offers no other way.
      if (picture !== framed && frame()) text.dispatchEvent(new PointerEvent('pointerdown'))
      framed = picture
      if (!picture) return
      if (!frame()) text.dispatchEvent(new CustomEvent('click', { detail: picture }))
      placeTools(frame()?.querySelectorAll('.toolbar, .attributes-panel') ?? [], picture, text)
    },
    holds: (place) => place instanceof Element && place.closest('#editor-resizer') !== null,
    focusPanel: () => frame()?.querySelector<HTMLElement>('.attributes-panel input')?.focus(),
    closePanel: () => frame()?.querySelector<HTMLElement>('[data-action=cancel-attributes]')?.click(),
    savePanel(place) {
      const panel = place instanceof HTMLInputElement && place.closest('.attributes-panel')
      if (!panel) return false
      panel.querySelector<HTMLElement>('[data-action=save-attributes]')?.click()
      return true
    },
  }
}

/** Puts the tools beside the picture, where the text is in sight. With the picture they leave it. */
function placeTools(panels: Iterable<HTMLElement>, picture: Element, text: Element): void {
  const room = text.getBoundingClientRect()
  const { left, top, bottom } = picture.getBoundingClientRect()
  for (const tools of panels) {
    tools.style.maxWidth = `${room.width - 2 * gap}px`
    const { offsetWidth: width, offsetHeight: height } = tools
    const x = Math.max(Math.min(left, room.right - gap - width), room.left + gap)
    let y = top - gap - height
    if (y < room.top) y = bottom + below
    if (y + height > room.bottom) y = Math.max(top, room.top) + gap
    if (bottom <= room.top) y = bottom - height
    Object.assign(tools.style, { left: `${x - left}px`, top: `${y - top}px`, transform: 'none' })
  }
}
