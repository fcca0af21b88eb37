/** Chinese characters are as wide as their font's size, others about half of it. */
export function textWidth(name: string, size: number): number {
  return [...name].reduce((width, character) => width + (character > '\u2e80' ? size : size * 0.6), 0)
}

/** A long name up to a width in pixels. */
export function shortened(name: string, width: number, size: number): string {
  if (textWidth(name, size) <= width) return name
  let end = 0
  let used = 0
  for (const character of name) {
    used += textWidth(character, size)
    if (used > width - size) break
    end += character.length
  }
  return `${name.slice(0, end)}…`
}

/** A text on lines of a width in pixels. Figures and words stay in one piece. */
export function wrapped(text: string, width: number, size: number): string {
  const wrapLine = (whole: string) => {
    const lines = ['']
    for (const piece of whole.match(/\(?[^\s:…(\u2e80-\uffff]+|.[:…]*/gu) ?? []) {
      const line = lines.at(-1) ?? ''
      if (!line || textWidth(line + piece, size) <= width) lines[lines.length - 1] = line + piece
      else lines.push(piece.trimStart())
    }
    return lines.join('\n')
  }
  return text.split('\n').map(wrapLine).join('\n')
}
