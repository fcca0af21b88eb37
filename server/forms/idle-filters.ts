import { isNamedIn } from '../../common/data-set-names'
import { isOn, walkStored } from '../../common/design'
import { splitFilterKey } from '../../common/filter-key'
import type { Db } from '../core/database'
import { dataSetsOf, designOf } from '../rights/stored-forms'

/**
 * The filters of a stored page that narrow nothing, whatever people choose: they are for none of its lists, and no query,
 * script or part on the page names them.
 */
export function idleFilters(db: Db, form: string): string[] {
  const design = designOf(db, form)
  const controls = [...walkStored(design?.list)]
  const fields = controls.flatMap(({ isfilter, field }) => (isOn(isfilter) && field ? [field] : []))
  if (!fields.length) return []
  const parts = controls.flatMap(({ type, formid }) => (type === 'portalpart' ? [String(formid)] : []))
  const dataSets = [form, ...parts].flatMap((id) => dataSetsOf(db, id))
  const codes = dataSets.flatMap(({ ctype, cdscode, clistcode = '' }) =>
    ctype === 'datalist' || ctype === 'refer' ? [cdscode, clistcode] : [],
  )
  const texts = [design, dataSets, parts.map((id) => designOf(db, id))]
  return fields.filter((field) => !splitFilterKey(field, codes) && !isNamedIn(texts, field))
}
