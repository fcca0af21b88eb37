import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { operation, refuse, reply, required } from '../core/operation'
import { readDemoFile } from '../demo/files'

/** A picture whose parts lead somewhere: what a click does is up to the page that shows it. */
interface ImageMenu {
  picture: string
  /** Corners in the picture's own pixels, and whatever the page's script needs of a part. */
  areas: { shape: string; coord: string; [more: string]: string }[]
}

const folder = new URL('../demo/image-menus/', import.meta.url)

/** The menus are the files': nobody changes them on the server. */
const menus = new Map(
  readdirSync(folder)
    .filter((file) => file.endsWith('.json'))
    .map((file) => [file.replace(/\.json$/, ''), readDemoFile<ImageMenu>(`image-menus/${file}`)]),
)

export const imageMenuOperations = [
  operation('sysrun_imgmenuinfo', { fields: { code: required }, right: 'user' }, ({ code }) => {
    const { picture, areas } = menus.get(code) ?? refuse(`图片菜单[${code}]不存在`)
    return reply({ result: picture, result1: areas })
  }),
]

/** Where the picture of a menu lies; nothing for any other name. */
export function menuPicture(name: string): string | undefined {
  const isPicture = [...menus.values()].some(({ picture }) => picture === name)
  return isPicture ? fileURLToPath(new URL(name, folder)) : undefined
}
