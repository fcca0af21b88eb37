import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { ColumnWords } from '@common/wire/column-words'
import { textOf } from '@/lib/format/text'
import type { Choice } from '@/lib/read-value'
import { getLang } from '@/lib/translation'
import { codeText } from '../code-text'
import type { FormHost } from '../host'
import { headInputsOf } from '../parts'
import { offeredBy, pathNames, takesRows } from './offered'

/** What people read for the value of an input, among what it offers: choices, or the rows of a tree. */
export function offeredNames(offered: readonly unknown[], control: ControlDescriptor, code: string): string {
  const { holds, isSeveral } = fieldOf(control)
  if (holds === 'path') return pathNames(code, offered, control).join(getLang('、'))
  const enumarr = (offered as Choice[]).map(({ value, label }) => ({ code: value, name: label }))
  return textOf(codeText({ enumarr, isSingle: !isSeveral }, getLang)(code))
}

/** The same for a record's head, where names come from data sets: only the page can run their scripts. */
export function heldWords(host: FormHost): ColumnWords {
  const words: ColumnWords = {}
  for (const control of headInputsOf(host)) {
    const { field = '' } = control
    const code = textOf(host.data[field])
    const offered = code && takesRows(control) ? offeredBy(host, control) : undefined
    const name = offered ? offeredNames(offered, control, code) : ''
    if (name && name !== code) words[field] = { choices: [{ code, name }] }
  }
  return words
}
