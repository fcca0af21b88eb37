/** Beyond them there are only rare signs, which stand behind all others. */
const sortedCodes = 0x10000
const allCodes = 0x33000

/** From here on numbers have codes for their first digits, which no letter has: shorter ones stand in front. */
const numberCodes = 0xd800
/** Longer ones are codes, which are in order by their digits: "1002" and "100201" before "1003". */
const longestNumber = 4

/** The one city whose name begins otherwise than its first letter sounds by itself: like "虫". */
const city = '重庆'
const asItSounds = '虫'.charCodeAt(0) - city.charCodeAt(0)

/**
 * The code of a text's letter, by which its place is known, as SQL: October stands behind September.
 * @param {string} text
 * @param {number} at From 1 on.
 */
export function letterCode(text, at) {
  const isDigit = (/** @type {number} */ place) => `substr(${text}, ${place}, 1) between '0' and '9'`
  const number = `substr(${text}, ${at}, ${longestNumber})`
  const length = `length(${number}) - length(ltrim(${number}, '0123456789'))`
  return `unicode(substr(${text}, ${at}, 1)) +
    iif(substr(${text}, ${at}, 2) = '${city}', ${asItSounds}, 0) +
    iif(${isDigit(at)} and not ${isDigit(at - 1)}, ${numberCodes - 48} + 10 * (${length}), 0)`
}

/**
 * Where each letter stands when people look for a name, Chinese ones by their sound: two bytes for the letter of each
 * code, the same for letters that differ only in case or accent.
 */
export function letterPlaces() {
  const { compare } = new Intl.Collator('zh-CN', { sensitivity: 'base' })
  const letters = Array.from({ length: sortedCodes }, (_, code) => String.fromCharCode(code)).sort(compare)
  const places = Buffer.alloc(allCodes * 2, 0xff)
  const numbers = 10 * (longestNumber + 1)
  let place = 0
  let firstNumber = 0
  letters.forEach((letter, at) => {
    if (at && compare(letters[at - 1] ?? '', letter)) place++
    if (letter === '0') {
      firstNumber = place
      place += numbers
    }
    places.writeUInt16BE(place, letter.charCodeAt(0) * 2)
  })
  for (let number = 0; number < numbers; number++)
    places.writeUInt16BE(firstNumber + number, (numberCodes + number) * 2)
  return places
}
