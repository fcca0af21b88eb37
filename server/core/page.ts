import { readFileSync } from 'node:fs'
import { Sentence, type Words } from '../../common/sentence'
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

/** A paragraph that its reader gets in their language. */
export const paragraph = (words: Words): string =>
  `<p data-text="${markup(words instanceof Sentence ? JSON.stringify(words) : '')}">${markup(String(words))}</p>`

export function markup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
}
