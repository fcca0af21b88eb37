import type { FastifyInstance } from 'fastify'
import { particon, partheadbg, partimglist, screenbg } from '../../common/screen-pictures'
import { drawBackground } from './backgrounds'
import { drawFrame, drawPlate } from './frames'
import { drawHead } from './heads'
import { drawIcon } from './icons'
import { drawOrnament } from './ornaments'

const families: Record<string, (name: string, number: number) => string> = {
  'screenbg/bg': drawBackground,
  'partbg/pargbg': drawFrame,
  'partbg/source': drawOrnament,
  'partbg/pg': drawPlate,
  'parthead/head': drawHead,
  'icon/icon': drawIcon,
}

const offered = new Set([partimglist, partheadbg, particon, screenbg].flat().map(({ name }) => name))

/** Draws a picture that big screens offer; the same one each time for the same name. */
export function drawPicture(name: string): string | undefined {
  if (!offered.has(name)) return undefined
  const [, family = '', number] = /^(\D+)(\d+)/.exec(name) ?? []
  return families[family]?.(name, Number(number))
}

/** Serves the pictures of big screens. Other names in their folders are files of the client. */
export function serveScreenPictures(app: FastifyInstance): void {
  const names = ':name(^(?:bg|pargbg|source|pg|head|icon)\\d.*$)'
  app.get<{ Params: { folder: string; name: string } }>(
    `/zolva/img/screenimg/:folder/${names}`,
    ({ params: { folder, name } }, response) => {
      const picture = drawPicture(`${folder}/${name}`)
      if (!picture) return response.callNotFound()
      return response.type('image/svg+xml').header('cache-control', 'public, max-age=86400').send(picture)
    },
  )
}
