/**
 * Puts a value into an address, changing only what would change the address itself: ordinary values stay letter
 * for letter, as the servers know them.
 */
export function addressPart(value: unknown): string {
  if (value === null || value === undefined) return ''
  return String(value).replace(/[%&#+\s\u0000-\u001f\u007f]/g, (char) => encodeURIComponent(char))
}
