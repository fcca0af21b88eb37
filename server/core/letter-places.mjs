/** Beyond them there are only rare signs, which stand behind all others. */
const sortedCodes = 0x10000
const allCodes = 0x33000

/**
 * Where each letter stands when people look for a name, Chinese ones by their sound: two bytes for the letter of each
 * code, the same for letters that differ only in case or accent.
 */
export function letterPlaces() {
  const { compare } = new Intl.Collator('zh-CN', { sensitivity: 'base' })
  const letters = Array.from({ length: sortedCodes }, (_, code) => String.fromCharCode(code)).sort(compare)
  const places = Buffer.alloc(allCodes * 2, 0xff)
  let place = 0
  letters.forEach((letter, at) => {
    if (at && compare(letters[at - 1] ?? '', letter)) place++
    places.writeUInt16BE(place, letter.charCodeAt(0) * 2)
  })
  return places
}
