/** Digits and signs that were typed in full width ("２５％") as those of the keyboard. */
export function halfWidth(text: string): string {
  return text.replace(/[！-～]/g, (wide) => wide.normalize('NFKC'))
}

/** The same of a number or a date: where people write Chinese, the key of the point gives "。". */
export const halfWidthFigures = (text: string): string => halfWidth(text).replaceAll('。', '.')

/** A code as the keyboard writes it. Names with other letters keep their wide signs: "（集团）". */
export const plainCode = (text: string): string => (/^[ -~！-～]*$/.test(text) ? halfWidth(text) : text)
