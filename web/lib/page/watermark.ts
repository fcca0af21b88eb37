/**
 * Lays a see-through sheet over a page element and fills it with one drawn tile that the browser
 * repeats as a background. The tile is painted on a canvas that never enters the page and is
 * handed over as a data URL. When no element has the id, nothing is drawn or attached, and
 * `remove` has no effect.
 */
export interface WatermarkOptions {
  /** The page element to cover. */
  id: string
  fontSize: number | string
  /** The size of the tile that is repeated. */
  width: number | string
  height: number | string
  text: string
}

/**
 * Reads the leading number, so "12px" gives 12; zero, an empty text and words give the fallback.
 */
const size = (value: number | string, fallback: number) => Number.parseFloat(String(value)) || fallback

/** Repeats a text over a page element, which stays usable below it. `remove` takes the text away again. */
export function watermark(options: WatermarkOptions): { remove(): void } {
  const layer = document.createElement('div')
  const element = document.getElementById(options.id)
  if (element) {
    // An absolute layer is placed by its nearest positioned ancestor; inside a static element it
    // would cover some larger area instead.
    if (getComputedStyle(element).position === 'static') element.style.position = 'relative'
    const width = size(options.width, 240)
    const height = size(options.height, 160)
    Object.assign(layer.style, {
      position: 'absolute',
      inset: '0',
      zIndex: '1000',
      pointerEvents: 'none',
      backgroundImage: `url(${drawTile(options.text, size(options.fontSize, 16), width, height)})`,
      backgroundSize: `${width}px ${height}px`,
    })
    element.append(layer)
  }
  return { remove: () => layer.remove() }
}

function drawTile(text: string, fontSize: number, width: number, height: number): string {
  const tile = document.createElement('canvas')
  const density = window.devicePixelRatio || 1
  tile.width = width * density
  tile.height = height * density
  const surface = tile.getContext('2d')
  if (!surface) return ''
  // From here on lengths are CSS pixels: 240 by 160 at density 2 is a canvas of 480 by 320 with
  // its centre at 120, 80. Moving there before rotating turns the text about the tile's middle.
  surface.scale(density, density)
  surface.translate(width / 2, height / 2)
  surface.rotate(-Math.PI / 9)
  surface.font = `${fontSize}px sans-serif`
  surface.fillStyle = 'rgba(128, 128, 128, 0.2)'
  surface.textAlign = 'center'
  surface.textBaseline = 'middle'
  surface.fillText(text, 0, 0)
  return tile.toDataURL()
}
