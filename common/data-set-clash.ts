import { isKnownByCode } from './data-set-names'
import type { DataSetDefinition } from './wire/data-set'

type Source = 'crefertype' | 'clistcode' | 'cvoucherno' | 'cdscode'

/** Servers know lists and references by small letters, and controls may write any name in them. */
const nameOf = (set: DataSetDefinition, source: Source) => String(set[source] ?? '').toLowerCase()

/** Why a data set can't stand beside the others of its design, if so. */
export const clashOf = (
  definition: DataSetDefinition,
  others: readonly DataSetDefinition[],
): string | undefined =>
  sourceClash(definition, others) ?? (isCodeTaken(definition, others) ? '数据集编号重复' : undefined)

function sourceClash(
  definition: DataSetDefinition,
  others: readonly DataSetDefinition[],
): string | undefined {
  const { ctype, cdscode } = definition
  const alike = others.filter((other) => other.ctype === ctype)
  const isRepeated = (source: Source) =>
    alike.some((other) => nameOf(other, source) === nameOf(definition, source))
  switch (ctype) {
    case 'refer':
      return isRepeated('crefertype') ? '参照类型编号重复' : undefined
    case 'datalist':
      return isRepeated('clistcode') ? '列表编号重复' : undefined
    case 'datamodel':
      if (isRepeated('cvoucherno')) return '单据类型重复'
      return alike.length ? '只能存在一个数据模型' : undefined
    case 'datamaster':
      return alike.some((other) => other.cdscode !== cdscode) ? '只能存在一个主数据集' : undefined
    default:
      return undefined
  }
}

/** Whether controls, or the filters of lists, would mix up two data sets. */
function isCodeTaken(definition: DataSetDefinition, others: readonly DataSetDefinition[]): boolean {
  const { ctype } = definition
  const isMistaken = (other: DataSetDefinition) =>
    other.ctype === ctype
      ? // Main ones share their code or can't stand together.
        ctype !== 'datamaster'
      : isKnownByCode(other) && isKnownByCode(definition)
  return others.some(
    (other) => isMistaken(other) && nameOf(other, 'cdscode') === nameOf(definition, 'cdscode'),
  )
}
