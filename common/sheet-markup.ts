/** What all parts of an .xlsx file are written with. */
export const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
export const namespaces = 'http://schemas.openxmlformats.org/'
export const main = `xmlns="${namespaces}spreadsheetml/2006/main"`
export const relations = `${namespaces}officeDocument/2006/relationships`
export const packageRelations = `xmlns="${namespaces}package/2006/relationships"`

/** Text of a file's markup; signs that it can't hold fall out. */
export function escaped(text: string): string {
  if (!/[&<>"\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|_x/.test(text)) return text
  return (
    text
      // Spreadsheets would read "_x0041_" as "A".
      .replace(/_(?=x[\da-f]{4}_)/gi, '_x005F_')
      .replace(/[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '')
      .replaceAll('&', '&amp;')
      .replaceAll('<', '&lt;')
      .replaceAll('>', '&gt;')
      .replaceAll('"', '&quot;')
  )
}

/** What programs call a column. */
export function columnLetters(place: number): string {
  const last = String.fromCharCode(65 + (place % 26))
  return place < 26 ? last : columnLetters(Math.floor(place / 26) - 1) + last
}
