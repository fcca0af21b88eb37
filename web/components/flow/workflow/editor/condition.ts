/*
 * Carries one condition of a flow node from its owner into an editable draft and back, and puts
 * stored conditions into words. A condition has two forms, guided rows or free text, and a
 * `ConditionPlace` names the keys under which the owner holds them. `draftOf` copies the owner's
 * values, `faultOf` checks the edited draft and `keepDraft` writes it back. The last two both ask
 * `isGuideMeant` which form counts, so the form that was checked is the form that is stored.
 */
import { findComparison, lacksField } from '@common/condition/comparisons'
import { personFields, type ApprovalMeta } from '@common/flow/approval'
import {
  branchCondition,
  entryCondition,
  personCondition,
  type ConditionPlace,
} from '@common/flow/condition-places'
import { bodyOfLine, bracketsMatch, isConditionSet, type ConditionRow } from '@common/flow/conditions'
import type { Target } from '@/components/designer/panel/rows'
import { getLang, getPhrase, isChinese } from '@/lib/translation'
import type { FieldGroup } from './model-fields'

/** A condition while it is edited. Both forms stay until one of them is kept. */
export interface ConditionDraft {
  form: string | undefined
  mode: string | undefined
  rows: ConditionRow[]
  text: string
}

const rowsAt = (owner: Target, place: ConditionPlace) => (owner[place.rows] ?? []) as ConditionRow[]
const textAt = (owner: Target, place: ConditionPlace) => String(owner[place.text] ?? '')
export const isGuided = (owner: Target, place: ConditionPlace) => owner[place.form] === 'guide'
export const isSet = (owner: Target, place: ConditionPlace) =>
  isConditionSet(rowsAt(owner, place), textAt(owner, place))

export function draftOf(owner: Target, place: ConditionPlace): ConditionDraft {
  const isGuide = isGuided(owner, place)
  // The rows are cloned through JSON, so edits leave the owner alone until `keepDraft` runs. A
  // guided condition starts with empty text, whatever the owner holds there, and any mode but 'or'
  // becomes 'and'.
  return {
    form: isGuide ? 'guide' : 'def',
    mode: owner[place.mode ?? ''] === 'or' ? 'or' : 'and',
    rows: JSON.parse(JSON.stringify(rowsAt(owner, place))) as ConditionRow[],
    text: isGuide ? '' : textAt(owner, place),
  }
}

export const rowsOn = (rows: readonly ConditionRow[], body: string) =>
  rows.filter((row) => bodyOfLine(row) === body)

/** An empty form was only looked at where the other one holds something. */
function isGuideMeant({ form, rows, text }: ConditionDraft): boolean {
  const isWritten = text.trim() !== ''
  // If just one form is filled, it wins whatever `form` says; with both filled or both empty,
  // `form` decides. One row, blank text and form 'def' compare true with false, so `!isWritten`
  // gives true and the rows count.
  return rows.length > 0 === isWritten ? form === 'guide' : !isWritten
}

/** The head's lines and those of each body are conditions of their own. */
export function faultOf(draft: ConditionDraft): string | undefined {
  const { rows } = draft
  if (!isGuideMeant(draft)) return undefined
  if (rows.some(lacksField)) return '请选择条件的字段'
  // Brackets have to close within one body: a "(" on a head row and a ")" on a row of another body
  // make no pair.
  const isSound = [...new Set(rows.map(bodyOfLine))].every((body) => bracketsMatch(rowsOn(rows, body)))
  return isSound ? undefined : '左右括号不匹配'
}

/** The form that is not in force is kept empty. */
export function keepDraft(owner: Target, place: ConditionPlace, draft: ConditionDraft): void {
  const { mode, rows, text } = draft
  const isGuide = isGuideMeant(draft)
  Object.assign(owner, {
    [place.form]: isGuide ? 'guide' : 'def',
    ...(place.mode && { [place.mode]: mode }),
    [place.rows]: isGuide ? rows : [],
    [place.text]: isGuide ? '' : text,
  })
}

/** How many rows of a body must meet what is said of them. */
const rowsMeant = (mode: unknown) => (mode === 'or' ? '至少一行' : '每一行')

/** The condition in words. */
export function wordsOf(owner: Target, place: ConditionPlace, groups: readonly FieldGroup[]): string {
  if (!isGuided(owner, place)) return textAt(owner, place).trim()
  const all = rowsAt(owner, place)
  const mode = owner[place.mode ?? '']
  const parts = [...new Set(all.map(bodyOfLine))].map((body) => {
    const group = groups.find(({ table }) => table === body)
    // A body that no group matches passes undefined, which `Map` takes as empty; `lineText` then
    // falls back to the field names themselves.
    const titles = new Map<string, string>(
      place === personCondition
        ? personFields.map(({ code, name }) => [code, getLang(name)])
        : group?.fields.map(({ FieldName, FieldTitle }) => [FieldName, getLang(FieldTitle || FieldName)]),
    )
    // `index` counts within the body, so the first row of each body gets no joining word.
    const lines = rowsOn(all, body).map((row, index) => lineText(row, index, titles))
    return (
      (body ? `${getPhrase(group?.title ?? body, rowsMeant(mode))}${isChinese() ? '：' : ': '}` : '') +
      lines.join(' ')
    )
  })
  return parts.join(`${getLang(mode === 'or' ? '；或者' : '；并且')} `)
}

/** The conditions of a node, in the order in which a record meets them. */
export function conditionsOf(
  { prop, data }: Pick<ApprovalMeta, 'prop' | 'data'>,
  groups: readonly FieldGroup[],
): string[] {
  const owner = data as Target | undefined
  const places: [string, ConditionPlace][] = [
    ...(prop === 'condition' ? [['转入：', branchCondition] as [string, ConditionPlace]] : []),
    ['入口：', entryCondition],
  ]
  return places.flatMap(([name, place]) =>
    owner && isSet(owner, place) ? getPhrase(name, wordsOf(owner, place, groups)) : [],
  )
}

function lineText(row: ConditionRow, index: number, titles: ReadonlyMap<string, string>): string {
  // A stored name goes before the value, so '采购部' is shown and not '0301'. Without a name, a value
  // of 0 becomes the text '0' and is shown, while an empty one turns into '?'.
  const { and, left = '', field = '', compare = '', value, valuename, right = '' } = row
  const word = index ? `${getLang(and === 'or' ? '或者' : '并且')} ` : ''
  const sign = getLang(findComparison(compare)?.label ?? compare)
  return `${word}${left}${titles.get(field) ?? (field || '?')} ${sign} ${valuename || String(value ?? '') || '?'}${right}`
}
