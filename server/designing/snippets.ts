import { operation, parseSent, rawText, refuse } from '../core/operation'
import { designLimit } from '../forms/designs'
import { readText, storeText } from '../forms/global-css'

/** The designers' library of code examples: one document for all. */
export const snippetOperations = [
  operation('sysrun_getcodedemo', { right: 'designer' }, (_, { db }) => readText(db, 'snippets')),
  operation(
    'sysrun_savecodedemo',
    { fields: { doc: rawText }, right: 'designer', bodyLimit: designLimit },
    async ({ doc }, { db }) => {
      if (!Array.isArray(await parseSent(doc))) refuse('代码库格式无效，没有保存')
      storeText(db, 'snippets', doc)
    },
  ),
]
