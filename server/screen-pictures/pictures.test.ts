/*
 * Checks that the lists of pictures and the drawing code agree, and which requests get a drawing,
 * a file of the client or nothing.
 */
import fastify from 'fastify'
import { expect, test } from 'vitest'
import { particon, partheadbg, partimglist, screenbg } from '../../common/screen-pictures'
import { drawPicture, serveScreenPictures } from '.'

test('the lists name 699 pictures, each drawn differently', () => {
  const lists = [partimglist, partheadbg, particon, screenbg]
  expect(lists.map(({ length }) => length)).toEqual([411, 101, 140, 47])
  expect(partimglist.map(({ name }) => name)).toContain('partbg/source234 (1).svg')
  // Names that gave the same picture would fall together in the set and lower the count.
  expect(new Set(lists.flat().map(({ name }) => drawPicture(name))).size).toBe(699)
})

test('other names in their folders are left to the files of the client', async () => {
  const app = fastify()
  serveScreenPictures(app)
  app.get('/zolva/*', () => 'a file')
  const ask = (name: string) => app.inject(`/zolva/img/screenimg/${name}`)

  const drawn = await ask('partbg/source234%20(1).svg')
  expect(drawn.headers['content-type']).toBe('image/svg+xml')
  expect((await ask('screenbg/bg3.jpg')).body).toMatch(/^<svg /)
  expect((await ask('screenbg/own.png')).body).toBe('a file')
  // The name fits the pattern of the route but isn't offered, so it ends there and never reaches
  // "a file".
  expect((await ask('icon/icon999.png')).statusCode).toBe(404)
})
