import './image-viewer.css'

const buttons = {
  full: { title: '全屏', icon: 'M8 3H3v5M16 3h5v5M8 21H3v-5M16 21h5v-5' },
  previous: { title: '上一张', icon: 'M15 4l-8 8 8 8' },
  next: { title: '下一张', icon: 'M9 4l8 8-8 8' },
}

/**
 * Pictures side by side over the whole page: a swipe, the arrow keys or the buttons change them, a tap closes the
 * viewer. The function that it returns closes it too.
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
  const turn = (step: number) => strip.scrollBy({ left: step * strip.clientWidth, behavior: 'smooth' })
  if (addresses.length > 1)
    stage.append(
      button('previous', () => turn(-1)),
      button('next', () => turn(1)),
    )
  if (document.fullscreenEnabled)
    stage.append(
      button('full', () => {
        void (document.fullscreenElement ? document.exitFullscreen() : stage.requestFullscreen())
      }),
    )

  let isOpen = true
  const close = () => {
    if (!isOpen) return
    isOpen = false
    onClose()
    const fade = viewer.animate({ opacity: [1, 0] }, 200)
    fade.onfinish = () => {
      // Gives the keyboard back.
      viewer.close()
      viewer.remove()
    }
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

function button(kind: keyof typeof buttons, press: () => void): HTMLButtonElement {
  const { title, icon } = buttons[kind]
  const made = document.createElement('button')
  made.type = 'button'
  made.className = kind
  made.title = title
  // eslint-disable-next-line no-restricted-syntax -- a path of the client's own
  made.innerHTML = `<svg viewBox="0 0 24 24"><path d="${icon}"/></svg>`
  made.addEventListener('click', (event) => {
    event.stopPropagation()
    press()
  })
  return made
}
