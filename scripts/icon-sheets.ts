/*
 * Turns tables of icon names into style sheets in which a class sets `--icon` to an SVG held in a
 * data address, while one shared rule paints that drawing as a mask in the colour of the text.
 * `makeSheets` joins drawings read from lucide-static with those of the Element Plus icons, which
 * Vue renders to text. The plugin emits the sheets in a build, and in development answers requests
 * with them.
 */
import * as kitIcons from '@element-plus/icons-vue'
import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { olderKitIcons } from '../web/kit/icons/older-kit.ts'
import { iconSets, toolIcons, type IconSet } from '../web/kit/icons/sets.ts'

const folder = 'css/iconfont/'

/** Makes the icons' style sheets from the tables in `web/kit/icons`: each class brings its drawing as a mask. */
export function iconSheets(): Plugin {
  return {
    name: 'icon-sheets',
    async generateBundle() {
      for (const [name, source] of await makeSheets()) {
        this.emitFile({ type: 'asset', fileName: `${folder}${name}.css`, source })
      }
    },
    configureServer(server) {
      // Begun once per start of the server; requests wait for this same promise instead of making
      // the sheets again.
      const sheets = makeSheets()
      server.middlewares.use(async (request, response, next) => {
        const name = /\/css\/iconfont\/([\w-]+)\.css(?:$|\?)/.exec(request.url ?? '')?.[1]
        const sheet = name && (await sheets).get(name)
        if (!sheet) return next()
        response.setHeader('content-type', 'text/css')
        response.end(sheet)
      })
    },
  }
}

/** By file name. The first sheet brings in the others, so that no icon shows as an empty box while they load. */
export async function makeSheets(): Promise<Map<string, string>> {
  const [main, ...others] = iconSets
  if (!main) throw new Error('There are no icons')
  const imports = [...others, toolIcons].map(({ sheet }) => `@import url('${sheet}.css');`)
  return new Map([
    [main.sheet, [...imports, painted(), ...shapes(main)].join('\n')],
    ...others.map((set): [string, string] => [set.sheet, shapes(set).join('\n')]),
    [toolIcons.sheet, [...shapes(toolIcons), ...(await kitShapes())].join('\n')],
  ])
}

/** Without a drawing of its own a class shows an empty box. */
function painted(): string {
  const mask = `var(--icon,${drawing('square')}) center/contain no-repeat`
  return `.iconfont::before,i[class*='el-icon-']:not(.el-icon)::before{background:currentColor;-webkit-mask:${mask};mask:${mask};-webkit-print-color-adjust:exact;print-color-adjust:exact}`
}

function shapes({ icons }: IconSet): string[] {
  return icons.map(({ className, shape }) => `.${className}{--icon:${drawing(shape)}}`)
}

function drawing(shape: string): string {
  // A star in the shape asks for a filled drawing: `heart*` reads heart.svg and fills it, `heart`
  // reads the same file and stays an outline.
  const name = shape.replace('*', '')
  const file = readFileSync(`node_modules/lucide-static/icons/${name}.svg`, 'utf8')
  // Keeps what is inside the file's own `svg` tag, which gives way to the one below. Without a
  // match the drawing is empty.
  const content = /<svg[^>]*>(.*)<\/svg>/s.exec(file)?.[1]?.replace(/\s*\n\s*/g, '') ?? ''
  const fill = name === shape ? 'none' : '#000'
  return asUrl(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="${fill}" stroke="#000" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round">${content}</svg>`,
  )
}

async function kitShapes(): Promise<string[]> {
  // `StarFilled` becomes `star-filled`: `\B` spares the first capital, which would otherwise get a
  // dash in front.
  const own = Object.keys(kitIcons).map((name) => [name.replace(/\B([A-Z])/g, '-$1').toLowerCase(), name])
  // The older words come last, so they win where one equals an icon's own name.
  const words = { ...Object.fromEntries(own), ...olderKitIcons } as Record<string, keyof typeof kitIcons>
  return Promise.all(
    Object.entries(words).map(async ([word, name]) => {
      const svg = await renderToString(createSSRApp(kitIcons[name]))
      // A mask takes from the drawing where it paints, not in which colour, so the fill can go.
      const shape = svg.replace(/<!--.*?-->| fill="currentColor"/g, '')
      return `.el-icon-${word}{--icon:${asUrl(shape.replace(/ d="[^"]*"/g, wholeNumbers))}}`
    }),
  )
}

/** The kit draws on a field of 1024 by 1024, where nobody sees a fraction. */
function wholeNumbers(path: string): string {
  // Paths may leave out the blank between two decimals. In `1.6.7` the first match is `1.6` with a
  // point right behind it, so a blank is added and the result is `2 1`, not `21`. A minus sign
  // parts numbers by itself.
  return path.replace(
    /-?\d*\.\d+(?=([\d.])?)/g,
    (number, next) => Number(number).toFixed(0) + (next ? ' ' : ''),
  )
}

function asUrl(svg: string): string {
  // Double quotes would end the `url("…")` around the drawing, and a bare # would cut it off as
  // the start of a fragment.
  return `url("data:image/svg+xml,${svg.replaceAll('"', "'").replaceAll('#', '%23')}")`
}
