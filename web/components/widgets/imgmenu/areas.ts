import type { PictureArea } from '@common/wire/frame'

interface Size {
  width: number
  height: number
}

/** Where a rectangle lies on the picture as it is drawn. Other shapes have no place. */
export function drawnCorners({ shape, coord }: PictureArea, drawn: Size, own: Size): string | undefined {
  if (shape !== 'rect' || !own.width || !own.height) return undefined
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = String(coord).trim().split(/\s+/).map(Number)
  const across = (x: number) => (x * drawn.width) / own.width
  const down = (y: number) => (y * drawn.height) / own.height
  return [across(x1), down(y1), across(x2), down(y2)].join(',')
}
