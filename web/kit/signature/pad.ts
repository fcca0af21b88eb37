import Pad, { type PointGroup } from 'signature_pad'

/** The surface on the screen. */
export interface PadArea {
  width: number
  height: number
  /** The signer holds a phone upright and writes along its height. */
  isTurned: boolean
}

/** A surface to write on by hand. */
export interface SignaturePad {
  /** What is written stays, smaller where it wouldn't fit any more. */
  resize(area: PadArea): void
  setColour(colour: string): void
  clear(): void
  /** Takes the last stroke back. */
  undo(): void
  /** The picture as a PNG data address, the way the signer sees it. */
  picture(): string
  close(): void
}

const thickest = 12
/** Pixels of the picture for one on the screen. */
const density = 2

export function createSignaturePad(canvas: HTMLCanvasElement, area: PadArea): SignaturePad {
  fit(canvas, area)
  // A quick stroke would count as a fling, and the next tap would do no more than end it.
  canvas.ontouchmove = (event) => event.preventDefault()
  const pad = new Pad(canvas, {
    minWidth: 3,
    maxWidth: thickest,
    penColor: '#000000',
    backgroundColor: '#efefef',
  })

  return {
    resize(next) {
      const written = carryOver(pad.toData(), area, next)
      area = next
      fit(canvas, area)
      pad.fromData(written)
    },
    setColour(colour) {
      pad.penColor = colour
    },
    clear: () => pad.clear(),
    undo: () => pad.fromData(pad.toData().slice(0, -1)),
    picture: () => (area.isTurned ? turnedBack(canvas) : canvas).toDataURL('image/png'),
    close: () => pad.off(),
  }
}

function fit(canvas: HTMLCanvasElement, { width, height }: PadArea): void {
  canvas.width = width * density
  canvas.height = height * density
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
  penOf(canvas).scale(density, density)
}

interface Place {
  x: number
  y: number
}

/** Strokes of one area as they stand in another: the signer reads them the same way in both. */
function carryOver(strokes: PointGroup[], from: PadArea, to: PadArea): PointGroup[] {
  const read = ({ x, y }: Place): Place => (from.isTurned ? { x: y, y: from.width - x } : { x, y })
  const write = ({ x, y }: Place): Place => (to.isTurned ? { x: to.width - y, y: x } : { x, y })
  const [before, room] = [from, to].map(sizeAsRead) as [Place, Place]
  const places = strokes.flatMap(({ points }) => points.map(read))
  // What was drawn beyond the edge has never shown.
  const reach = (axis: 'x' | 'y') =>
    places.reduce((most, place) => Math.max(most, Math.min(place[axis] + thickest / 2, before[axis])), 0)
  const scale = 1 / Math.max(1, reach('x') / room.x, reach('y') / room.y)
  return strokes.map((stroke) => ({
    ...stroke,
    minWidth: stroke.minWidth * scale,
    maxWidth: stroke.maxWidth * scale,
    points: stroke.points.map((point) => {
      const { x, y } = read(point)
      return { ...point, ...write({ x: x * scale, y: y * scale }) }
    }),
  }))
}

const sizeAsRead = ({ width, height, isTurned }: PadArea): Place =>
  isTurned ? { x: height, y: width } : { x: width, y: height }

function turnedBack(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const turned = document.createElement('canvas')
  turned.width = canvas.height
  turned.height = canvas.width
  const pen = penOf(turned)
  pen.translate(0, turned.height)
  pen.rotate(-Math.PI / 2)
  pen.drawImage(canvas, 0, 0)
  return turned
}

function penOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('浏览器无法显示手写板')
  return pen
}
