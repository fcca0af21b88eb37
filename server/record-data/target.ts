import { awaitsNumber } from '../../common/awaits-number'
import { companyOf } from '../company/company'
import { refuse, required } from '../core/operation'
import { allowedRecord, type Caller } from '../rights/forms'

/** What somebody says of a record is filed under a kind of things, often a data model, and a key. */
export const targetFields = { target: required, keyid: required }

/** Whoever may see a record sees what belongs to it. */
export function checkTarget(target: string, key: string, caller: Caller): void {
  if (key === awaitsNumber) refuse('单据还没有保存')
  if (companyOf(caller.db).models.has(target)) allowedRecord(target, key, caller)
}
