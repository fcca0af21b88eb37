import { fieldOf } from '@common/fields/field'
import type { ColumnWords } from '@common/wire/column-words'
import { textOf } from '@/lib/format/text'
import type { Choice } from '@/lib/read-value'
import { getLang } from '@/lib/translation'
import { codeText } from '../code-text'
import type { FormHost } from '../host'
import { headInputsOf } from '../parts'
import { offeredBy, pathNames, takesRows } from './offered'

/** What people read for the values of a record's head whose names come from data sets: only the page can run their scripts. */
export function heldWords(host: FormHost): ColumnWords {
  const words: ColumnWords = {}
  for (const control of headInputsOf(host)) {
    const { field = '' } = control
    const { holds, isSeveral } = fieldOf(control)
    const code = textOf(host.data[field])
    const offered = code && takesRows(control) ? offeredBy(host, control) : undefined
    if (!offered) continue
    const enumarr = (offered as Choice[]).map(({ value, label }) => ({ code: value, name: label }))
    const name =
      holds === 'path'
        ? pathNames(code, offered, control).join(getLang('、'))
        : offered.length && textOf(codeText({ enumarr, isSingle: !isSeveral }, getLang)(code))
    if (name && name !== code) words[field] = { choices: [{ code, name }] }
  }
  return words
}
