import { readFileSync } from 'node:fs'
import { RawReply } from './operation'

/** A page of the server's own. `style` adds to its plain look. */
export function page(title: string, content: string, { status = 200, style = '' } = {}): RawReply {
  const template = readFileSync(new URL('../pages/page.html', import.meta.url), 'utf8')
  const body = template
    .replace('{title}', () => markup(title))
    .replace('<!-- style -->', () => style && `<style>${style}</style>`)
    .replace('{content}', () => content)
  return new RawReply(
    body,
    { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' },
    status,
  )
}

export function markup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
}
