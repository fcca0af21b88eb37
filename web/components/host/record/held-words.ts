import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { codesIn, knownCodes } from '@common/values-in'
import type { ColumnWords } from '@common/wire/column-words'
import { textOf } from '@/lib/format/text'
import type { Choice } from '@/lib/read-value'
import { getLang } from '@/lib/translation'
import type { FormHost, Row } from '../host'
import { headInputsOf } from '../parts'
import { offeredBy, pathsIn, takesRows } from './offered'

/** What people read for the values of a record's head whose names come from data sets: only the page can run their scripts. */
export function heldWords(host: FormHost): ColumnWords {
  const words: ColumnWords = {}
  for (const control of headInputsOf(host)) {
    const { field = '' } = control
    const { holds, isSeveral } = fieldOf(control)
    const code = textOf(host.data[field])
    const offered = code && takesRows(control) ? offeredBy(host, control) : undefined
    if (!offered) continue
    const names = holds === 'path' ? pathNames(code, offered, control) : choiceNames(code, offered, isSeveral)
    const name = names.join(getLang('、'))
    if (name && name !== code) words[field] = { choices: [{ code, name }] }
  }
  return words
}

function choiceNames(code: string, choices: readonly unknown[], isSeveral: boolean): string[] {
  const names = new Map((choices as Choice[]).map(({ value, label }) => [textOf(value), textOf(label)]))
  return codesIn(code, knownCodes(names.keys()), isSeveral).map((one) => getLang(names.get(one) || one))
}

function pathNames(code: string, tree: readonly unknown[], { options = {} }: ControlDescriptor): string[] {
  const [value, label, children] = [
    textOf(options.valuename) || 'value',
    textOf(options.labelname) || 'label',
    textOf(options.childrenname) || 'children',
  ]
  const stored = pathsIn(code)
  const paths = (stored.some(Array.isArray) ? stored : [stored]) as unknown[][]
  return paths.map((path) => {
    let rows = tree as readonly Row[]
    const names = [path].flat().map((step) => {
      const row = rows.find((one) => one[value] === step)
      rows = Array.isArray(row?.[children]) ? (row[children] as Row[]) : []
      return getLang(textOf(row?.[label]) || textOf(step))
    })
    return names.join(' / ')
  })
}
