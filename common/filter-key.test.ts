/*
 * Checks where filter keys split into field and code, and which keys give nothing.
 */
import { expect, test } from 'vitest'
import { splitFilterKey } from './filter-key'

// `_loan` does end in `_` and a code, but leaves an empty field, hence undefined.
test.each([
  ['client_loan_no_loan', ['loan'], ['client_loan_no', 'loan']],
  ['note_list2', ['list', 'list2'], ['note', 'list2']],
  ['no_client_loan', ['loan', 'client_loan'], ['no', 'client_loan']],
  ['loan', ['loan'], undefined],
  ['_loan', ['loan', ''], undefined],
])('the filter %s beside the data sets %j', (key, codes, wanted) => {
  const found = splitFilterKey(key, codes)
  expect(found && [found.field, found.code]).toEqual(wanted)
})
