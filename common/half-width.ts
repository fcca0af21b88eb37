/** Digits and signs that were typed in full width ("２５％") as those of the keyboard. */
export function halfWidth(text: string): string {
  return text.replace(/[！-～]/g, (wide) => wide.normalize('NFKC'))
}
