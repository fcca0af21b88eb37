/*
 * Reads and saves one shared text of code examples. Reading hands out its stamp, and a save passes
 * the sent one to saveShared together with the text.
 */
import { operation, parseSent, rawText, refuse, reply } from '../core/operation'
import { saveShared, stamped, stampOf } from '../core/stamps'
import { designLimit } from '../forms/designs'
import { readText, textRow } from '../forms/global-css'

/** The designers' library of code examples: one document for all. */
export const snippetOperations = [
  operation('sysrun_getcodedemo', { right: 'designer' }, (_, { db }) =>
    reply({ result: readText(db, 'snippets'), stamp: stampOf(db, textRow('snippets')) }),
  ),
  operation(
    'sysrun_savecodedemo',
    {
      fields: { doc: rawText, ...stamped },
      right: 'designer',
      changes: 'again',
      bodyLimit: designLimit,
    },
    async ({ doc, ...sent }, context) => {
      // The parsed value serves only this check, that the text is an array; what gets stored is
      // the text as it was sent.
      if (!Array.isArray(await parseSent(doc))) refuse('代码库格式无效，没有保存')
      return reply({ stamp: saveShared(textRow('snippets'), { content: doc }, sent, context) })
    },
  ),
]
