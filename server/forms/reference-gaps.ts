import { isOn, walkStored } from '../../common/design'
import { fieldOf } from '../../common/fields/field'
import { namesIn } from '../../common/formula-fields'
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import { targetOf } from '../company/data-sets'
import { findField } from '../company/where'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { formsOf } from '../rights/stored-forms'
import { nameOf } from './opened-forms'

/**
 * For whoever has stored a design: references that look up or bring what their rows don't have, and those whose window lists
 * other rows. What people type there is checked by nothing, or stands beside names that aren't its own.
 */
export function referenceGaps(db: Db, list: unknown[]): Sentence[] {
  const company = companyOf(db)
  const references = [...walkStored(list)].flatMap((input) => {
    const { holds, isOpen, isOpenToApprovers, settings } = fieldOf(input)
    const isUsed = holds === 'reference' && isOn(settings.autorefer) && (isOpen || isOpenToApprovers)
    const source = isUsed && company.refers.get(String(settings.refertype ?? '').toLowerCase())
    return source ? { name: nameOf(input), settings, source } : []
  })
  const lacked = references.flatMap(({ name, settings: { keyfield, referfield }, source }) =>
    [...namesIn(keyfield), ...namesIn(referfield)]
      .filter((column) => !findField(source.fields, column))
      .map((column) => `${name}.${column}`),
  )
  const misled = references.filter(({ settings, source }) => {
    const { definitions = [] } = formsOf(db).get(String(settings.referformid)) ?? {}
    const listed = definitions.flatMap((one) => targetOf(company, one).refer ?? [])
    const isSame = (other: typeof source) => other === source || (other.model && other.model === source.model)
    return listed.length > 0 && !listed.some(isSame)
  })
  return [
    ...sayOf(lacked, (names) => say`参照对象没有字段 ${names}，请检查“参照检查字段”和“对应字段”`),
    ...sayOf(
      misled.map(({ name }) => name),
      (names) => say`${names} 的“参照窗体”列出的不是其参照对象的数据`,
    ),
  ]
}
