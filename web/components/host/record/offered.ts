import { isBlank } from '@common/blank'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { joinedValues, knownCodes, valuesIn } from '@common/values-in'
import { textOf } from '@/lib/format/text'
import { readValue, type Choice, type ValueForm } from '@/lib/read-value'
import { isPlaceholder } from '@/lib/data-facts'
import { getLang } from '@/lib/translation'
import { dataSetOn } from '../data-set-at'
import type { Host, Row } from '../host'

/** It offers what a data set holds. */
export const takesRows = (control: ControlDescriptor): boolean => fieldOf(control).choicesFrom === 'data set'

/**
 * What a control offers: choices, or for cascaders the rows of a tree. Nothing for controls that offer none, search for
 * theirs or take them from the record, and as long as their data set has not come.
 */
export function offeredBy(
  host: Pick<Host, 'data' | 'remotedata' | 'headitems'>,
  control: ControlDescriptor,
): readonly unknown[] | undefined {
  const { holds, choicesFrom, settings: options } = fieldOf(control)
  if (choicesFrom === 'design') return Array.isArray(options.options) ? options.options : undefined
  if (choicesFrom !== 'data set') return undefined
  const rows = dataSetOn(host, options.datasource)
  if (!Array.isArray(rows) || isPlaceholder(rows)) return undefined
  if (holds === 'path') return rows as unknown[]
  const [value, label] = [textOf(options.valuename), textOf(options.labelname)]
  return (rows as Row[]).map((row): Choice => ({ value: row[value], label: row[label] }))
}

/** What of a value is among the choices. */
export function amongChoices(
  value: unknown,
  choices: readonly unknown[],
  control: ControlDescriptor,
): unknown {
  const { isSeveral: isMany, settings: options } = fieldOf(control)
  if (!choices.length && takesRows(control) && !options.bcreate) return ''
  const form: ValueForm = {
    kind: 'choice',
    choices: choices as readonly Choice[],
    takesOthers: Boolean(options.bcreate),
  }
  const codes = knownCodes((form.choices ?? []).map((choice) => choice.value))
  const given = isMany
    ? valuesIn(textOf(value), codes).flatMap((one) => (codes.has(one) ? one : one.split(/[,，]/)))
    : [value]
  const known = given.map((one) => readValue(one, form)).filter(({ fault }) => !fault)
  const values = known.map((one) => one.value)
  return isMany ? joinedValues(values, codes) : (values[0] ?? '')
}

/** The paths of a cascader that lead through its tree to an end, as the text that records hold. */
export function amongPaths(value: unknown, tree: readonly unknown[], control: ControlDescriptor): string {
  const paths = pathsIn(value)
  if (!control.options?.multisel) return isOffered(paths, tree, control) ? JSON.stringify(paths) : ''
  const known = paths.filter((path) => Array.isArray(path) && isOffered(path, tree, control))
  return known.length ? JSON.stringify(known) : ''
}

/** A path, or several, of what a record holds for a cascader. */
export function pathsIn(stored: unknown): unknown[] {
  try {
    const paths: unknown = isBlank(stored) ? [] : JSON.parse(textOf(stored))
    return Array.isArray(paths) ? paths : []
  } catch {
    return []
  }
}

/** What a step of a path leads to in the tree of a cascader, and what is below that. */
function stepIn(tree: unknown, step: unknown, { options = {} }: ControlDescriptor) {
  const rows = Array.isArray(tree) ? (tree as Row[]) : []
  const row = rows.find((one) => one[textOf(options.valuename) || 'value'] === step)
  return { row, below: row?.[textOf(options.childrenname) || 'children'] }
}

/** Whether a path leads through the tree of a cascader to an end. */
export function isOffered(path: readonly unknown[], tree: unknown, control: ControlDescriptor): boolean {
  const [first, ...others] = path
  const { row, below } = stepIn(tree, first, control)
  if (others.length) return isOffered(others, below, control)
  return Boolean(row) && !(Array.isArray(below) && below.length)
}

/** What people read for each path that a field holds. */
export function pathNames(value: unknown, tree: readonly unknown[], control: ControlDescriptor): string[] {
  const stored = pathsIn(value)
  const paths = stored.some(Array.isArray) ? (stored as unknown[][]) : [stored]
  const label = textOf(control.options?.labelname) || 'label'
  return paths.map((path) => {
    let rows: unknown = tree
    const names = [path].flat().map((step) => {
      const { row, below } = stepIn(rows, step, control)
      rows = below
      return getLang(textOf(row?.[label]) || textOf(step))
    })
    return names.join(' / ')
  })
}
