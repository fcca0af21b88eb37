import Pad from 'signature_pad'

/** A surface to write on by hand. */
export interface SignaturePad {
  setColour(colour: string): void
  clear(): void
  /** Takes the last stroke back. */
  undo(): void
  /** The picture as a PNG data address; `turned` for what was written on a phone held upright. */
  picture(turned: boolean): string
  close(): void
}

const scale = 2

export function createSignaturePad(
  canvas: HTMLCanvasElement,
  { width, height }: { width: number; height: number },
): SignaturePad {
  canvas.width = width * scale
  canvas.height = height * scale
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
  penOf(canvas).scale(scale, scale)
  // A quick stroke would count as a fling, and the next tap would do no more than end it.
  canvas.ontouchmove = (event) => event.preventDefault()
  const pad = new Pad(canvas, { minWidth: 3, maxWidth: 12, penColor: '#000000', backgroundColor: '#efefef' })

  return {
    setColour(colour) {
      pad.penColor = colour
    },
    clear: () => pad.clear(),
    undo: () => pad.fromData(pad.toData().slice(0, -1)),
    picture: (turned) => (turned ? turnedBack(canvas) : canvas).toDataURL('image/png'),
    close: () => pad.off(),
  }
}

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
