import { isFormatted, linesOf, withoutEscapes } from '../../common/formatted-text'
import type { ModelField } from '../company/model'
import type { SqlValue } from '../core/database'
import { markup } from '../core/page'
import { fileNamed, isMadeUp } from '../files/holders'
import { isReader } from '../files/owners'
import type { Caller } from '../rights/forms'

const pictureText = /^data:image\//i
const pictureFile = /\.(?:jpe?g|png|gif|bmp|webp|svg)$/i

/** Whether a text is a picture by itself: a part of it is nothing. */
export const isPicture = (value: string): boolean => pictureText.test(value)

const picture = (address: string, name = '') => `<img src="${markup(address)}" alt="${markup(name)}">`

/** What paper shows in place of a text that names a file or is a picture; nothing for all others. */
function fileMarkup(value: string, { db, user }: Caller): string | undefined {
  if (isPicture(value)) return picture(value)
  const file = isMadeUp(value) ? fileNamed(db, value) : undefined
  if (!file || !isReader(db, user, file)) return undefined
  const address = `/plat/storedfile?name=${encodeURIComponent(file.stored_name)}`
  return pictureFile.test(file.name) ? picture(address, file.name) : markup(file.name)
}

/** Formatted text as its lines and pictures. Nothing else of what somebody has written becomes markup again. */
const formattedMarkup = (text: string): string =>
  text
    .split(/(<img\b[^<>]*>)/i)
    .map((piece, at) => {
      const [, address] = (at % 2 && /\ssrc="([^"]*)"/i.exec(piece)) || []
      return address === undefined ? markup(linesOf(piece)) : picture(withoutEscapes(address))
    })
    .join('')
    .trim()

/** How values are drawn on paper, where that is more than a text. */
export const drawnValues =
  (caller: Caller) =>
  ({ type }: ModelField, value: SqlValue): string | undefined => {
    if (type !== 'text' || typeof value !== 'string') return undefined
    return fileMarkup(value, caller) ?? (isFormatted(value) ? formattedMarkup(value) : undefined)
  }
