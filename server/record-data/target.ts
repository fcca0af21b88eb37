import { awaitsNumber } from '../../common/awaits-number'
import { companyOf } from '../company/company'
import { refuse, required } from '../core/operation'
import { readHead } from '../records/store'
import { allowedRecord, mayRead, type Caller } from '../rights/forms'

/** What somebody says of a record is filed under a kind of things, often a data model, and a key. */
export const targetFields = { target: required, keyid: required }

/**
 * Whoever may see a record sees what belongs to it, whatever designers call the kind of things. Only companies that give
 * their first records keys of their own may have one key in several models.
 */
export function checkTarget(target: string, key: string, caller: Caller): void {
  if (key === awaitsNumber) refuse('单据还没有保存')
  const { models } = companyOf(caller.db)
  const holding = [...models.values()]
    .filter((model) => readHead(caller.db, model, key, ['keyid']))
    .map(({ code }) => code)
  const isNamed = models.has(target) && (!holding.length || holding.includes(target))
  const codes = isNamed ? [target] : holding
  const code = codes.find((each) => mayRead(each, key, caller)) ?? codes[0]
  if (code !== undefined) allowedRecord(code, key, caller)
}
