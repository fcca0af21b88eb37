/*
 * Serves one picture out of one field of one record, decoded from the data address that is stored
 * as the field's text. The record is found by its key through a list or another source, and the
 * field is looked up among those open to the caller. A text that isn't a picture is refused.
 */
import { unescape } from 'node:querystring'
import { knownField } from '../company/where'
import { operation, RawReply, refuse, required, text } from '../core/operation'
import { downloadHeaders } from '../files/download'
import { listedRows, refuseStranger } from '../rights/forms'
import { guestFields } from '../rights/guest-fields'
import { writtenPicture } from './long-texts'
import { findSource, selectionOf, storedRows } from './selection'

/** Pages of rows hold the addresses of pictures that are stored in the records themselves: browsers ask for those in sight. */
export const listPictureOperations = [
  operation(
    'sysrun_listpicture',
    {
      fields: { lists: text, refers: text, key: required, field: required },
      right: 'user',
      guests: true,
      plain: true,
      page: true,
    },
    async ({ lists, refers, key, field }, context) => {
      const { db, user } = context
      // Guests may call this operation, but with refers only users with a code get further.
      if (refers && !user.code) refuseStranger()
      const source = lists ? findSource('lists', lists, context) : findSource('refers', refers, context)
      const fields = user.code ? source.fields : guestFields(db, source)
      const selection = selectionOf(source, user, {
        conditions: [{ kind: 'compare', field: source.identity, comparison: '=', value: key }],
        ...(lists && { visible: listedRows(source.name, context) }),
      })
      const [row] = await storedRows(context, selection, { fields: [knownField(fields, field)], limit: 1 })
      // One field is asked for, so the first value is taken, whatever its column is called. A
      // missing row gives an empty text, which the pattern then refuses.
      const stored = String(Object.values(row ?? {})[0] ?? '')
      const [start, format = '', isBase64] = writtenPicture.exec(stored) ?? refuse('文件不存在')
      const content = stored.slice(start.length)
      // Without base64 the content is percent-encoded, as in %23 for #. This unescape doesn't
      // throw on a stray percent sign, as decodeURIComponent would.
      const body = isBase64 ? Buffer.from(content, 'base64') : Buffer.from(unescape(content))
      return new RawReply(body, downloadHeaders(`${field}.${format}`, 'inline'))
    },
  ),
]
