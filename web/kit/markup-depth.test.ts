/*
 * Checks that withoutDepths gives up markup only when more than 2000 counted elements are open at
 * once.
 */
import { expect, it } from 'vitest'
import { withoutDepths } from './markup-depth'

// Each tag leaves one space, so three tags a round make 15000.
it.each([
  ['<b>'.repeat(5000), ' '.repeat(5000)],
  // End tags of something else leave the element open.
  ['<div></b></p>'.repeat(5000), '   '.repeat(5000)],
])('leaves the text of a mail whose elements lie too deep', (html, rest) => {
  expect(withoutDepths(`${html}text`)).toBe(`${rest}text`)
})

it('leaves long mails as they are, whatever ends by itself', () => {
  // Only table and div count here, and each round closes its div whatever the case: the depth
  // stays at 2 or less.
  const html = `<table>${'<tr><td><p>a<br><img src="x"><DIV>b</div>'.repeat(5000)}</table>`
  expect(withoutDepths(html)).toBe(html)
})
