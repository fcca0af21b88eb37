import type { Plugin } from 'vite'

const kit = '@kjgl77/datav-vue3'

const mends: readonly (readonly [fault: RegExp, mended: string])[] = [
  // Each piece leaves a listener on the window when it goes, with all its elements. Our wrappers tell the pieces their
  // size, so it is taken out. A piece that is gone before it was measured watches nothing.
  [/(\w+) = (\w+\((\w+), (\w+)\)), \w+\(window, "resize", \4\);/, '$3 && ($1 = $2);'],
  // Pictures have a pixel for each one of the style sheets, and are blurred where the screen has more.
  [
    /(\w+)\.setAttribute\("width", (\w+)\), \1\.setAttribute\("height", (\w+)\), this\.ctx = (\w+),/,
    '$1.style.width = $2 + "px", $1.style.height = $3 + "px", ' +
      '$1.width = $2 * devicePixelRatio, $1.height = $3 * devicePixelRatio, ' +
      '$4.scale(devicePixelRatio, devicePixelRatio), this.ctx = $4,',
  ],
]

/** Mends the drawing kit of big screens while it is built in. */
export function mendedDrawingKit(): Plugin {
  return {
    name: 'mended-drawing-kit',
    // The development server would bundle the package beforehand, past this plug-in.
    config: () => ({ optimizeDeps: { exclude: [kit] } }),
    transform: {
      filter: { id: new RegExp(`/${kit}/.*\\.js`) },
      handler: (code) => ({ code: mended(code), map: null }),
    },
  }
}

export function mended(code: string): string {
  return mends.reduce((before, [fault, replacement]) => {
    if (!fault.test(before)) throw new Error(`${kit} is another one: see scripts/drawing-kit.ts for ${fault}`)
    return before.replace(fault, replacement)
  }, code)
}
