/**
 * Makes four-character captcha codes and paints them on a canvas. A code from makeCode can be
 * handed to drawCode, which paints background, characters, lines and dots in that order, so the
 * noise lies over the text. Both functions take their random source as a parameter, so a test can
 * fix the outcome.
 */
export interface CaptchaLook {
  fontSizeMin: number
  fontSizeMax: number
  backgroundColorMin: number
  backgroundColorMax: number
  contentWidth: number
  contentHeight: number
}

type Random = () => number

/** A whole number from `low` to just below `high`. */
const between = (low: number, high: number, random: Random) => Math.floor(random() * (high - low) + low)

export function makeCode(characters: string, random: Random = Math.random): string {
  // With three characters, 0.6 gives floor(1.8), index 1. An empty list gives an empty code, since
  // join turns undefined into nothing.
  return Array.from({ length: 4 }, () => characters[between(0, characters.length, random)]).join('')
}

/** Draws a code so that people can read it and simple programs can't. */
export function drawCode(
  pen: CanvasRenderingContext2D,
  code: string,
  look: CaptchaLook,
  random: Random = Math.random,
): void {
  const { fontSizeMin, fontSizeMax, contentWidth: width, contentHeight: height } = look
  const pick = (low: number, high: number) => between(low, high, random)
  const colour = (low: number, high: number) =>
    `rgb(${pick(low, high)},${pick(low, high)},${pick(low, high)})`

  pen.textBaseline = 'bottom'
  pen.fillStyle = colour(look.backgroundColorMin, look.backgroundColorMax)
  pen.fillRect(0, 0, width, height)

  for (const [index, character] of [...code].entries()) {
    pen.save()
    pen.fillStyle = colour(50, 160)
    pen.font = `${pick(fontSizeMin, fontSizeMax)}px SimHei`
    // Dividing by one more than the length keeps room at both ends: at width 160, four characters
    // start at 30, 60, 90 and 120.
    pen.translate(((index + 1) * (width - 10)) / (code.length + 1), pick(fontSizeMax, height - 5))
    pen.rotate((pick(-30, 30) * Math.PI) / 180)
    pen.fillText(character, 0, 0)
    pen.restore()
  }

  for (let line = 0; line < 4; line++) {
    pen.strokeStyle = colour(100, 200)
    pen.beginPath()
    pen.moveTo(pick(0, width), pick(0, height))
    pen.lineTo(pick(0, width), pick(0, height))
    pen.stroke()
  }

  for (let dot = 0; dot < 30; dot++) {
    pen.fillStyle = colour(0, 255)
    pen.beginPath()
    pen.arc(pick(0, width), pick(0, height), 1, 0, 2 * Math.PI)
    pen.fill()
  }
}
