import './image-viewer.css'

const fullScreenIcon = '<svg viewBox="0 0 24 24"><path d="M8 3H3v5M16 3h5v5M8 21H3v-5M16 21h5v-5"/></svg>'

/**
 * Pictures side by side over the whole page: a swipe or the arrow keys change them, a tap closes the viewer. The
 * function that it returns closes it too.
 */
export function showImages(
  start: number,
  addresses: readonly string[],
  onClose: () => void = () => undefined,
): () => void {
  const viewer = document.createElement('dialog')
  viewer.className = 'image-viewer'
  // A dialog itself can't fill the screen, what is in it can.
  const stage = viewer.appendChild(document.createElement('div'))
  const strip = stage.appendChild(document.createElement('div'))
  strip.tabIndex = 0
  strip.append(...addresses.map(frame))
  if (document.fullscreenEnabled) stage.append(fullScreenButton(stage))

  let isOpen = true
  const close = () => {
    if (!isOpen) return
    isOpen = false
    onClose()
    const fade = viewer.animate({ opacity: [1, 0] }, 200)
    fade.onfinish = () => viewer.remove()
  }
  viewer.addEventListener('click', close)
  viewer.addEventListener('cancel', (event) => {
    event.preventDefault()
    close()
  })

  document.body.append(viewer)
  viewer.showModal()
  strip.focus()
  strip.scrollLeft = start * strip.clientWidth
  viewer.animate({ opacity: [0, 1] }, 200)
  return close
}

function frame(address: string): HTMLElement {
  const holder = document.createElement('div')
  const image = holder.appendChild(document.createElement('img'))
  image.src = address
  return holder
}

function fullScreenButton(stage: HTMLElement): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.title = '全屏'
  button.innerHTML = fullScreenIcon
  button.addEventListener('click', (event) => {
    event.stopPropagation()
    void (document.fullscreenElement ? document.exitFullscreen() : stage.requestFullscreen())
  })
  return button
}
