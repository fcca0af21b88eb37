import type Quill from 'quill'

/** Blanks that mean something: Chinese paragraphs begin with two of the widest. */
const wide = '\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u202f\u205f\u3000'
/** Signs that stand in no text. */
const firstPlace = 0xfdd0
/** Stands for a tab that somebody has written; others only indent the markup. */
export const tabSign = String.fromCharCode(firstPlace + wide.length)
const blanks = `${wide}\t`

/** The clipboard takes every blank for an ordinary one, and leaves out those at the edges of a line. */
export function keepWideBlanks({ clipboard }: Quill): void {
  const convert = clipboard.convert.bind(clipboard)
  clipboard.convert = (copied, formats) => {
    const html = copied.html?.replace(new RegExp(`[${wide}]`, 'g'), (blank) =>
      String.fromCharCode(firstPlace + wide.indexOf(blank)),
    )
    const content = convert({ ...copied, html }, formats)
    for (const op of content.ops) {
      if (typeof op.insert === 'string')
        op.insert = op.insert.replace(/[\ufdd0-\ufdde]/g, (sign) =>
          blanks.charAt(sign.charCodeAt(0) - firstPlace),
        )
    }
    return content
  }
}
