import { awaitsNumber } from '../../common/awaits-number'
import { companyOf } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { refuse, required } from '../core/operation'
import { quoteName } from '../core/quote-name'
import { allowedRecord, type Caller } from '../rights/forms'
import { seesRecord } from '../rights/seen-records'

/** What somebody says of a record is filed under a kind of things, often a data model, and a key. */
export const targetFields = { target: required, keyid: required }

/**
 * What is filed under a data model belongs to its record. Designers have other names for what people say of things: that
 * is for whoever sees the record. Keys that no record has are everybody's.
 */
export function checkTarget(target: string, key: string, caller: Caller): void {
  if (key === awaitsNumber) refuse('单据还没有保存')
  const { models } = companyOf(caller.db)
  const records = recordsWith(caller.db, [...models.values()], key)
  const own = records.find(({ code }) => code === target)
  const closed = own ?? records.find(({ code, keyid }) => !seesRecord(code, keyid, caller))
  if (!closed && records.length) return
  const { code, keyid } = closed ?? { code: target, keyid: key }
  if (models.has(code)) allowedRecord(code, keyid, caller)
}

/** The records that a key stands for: designers also choose the number, and several models may have the same one. */
function recordsWith(db: Db, models: DataModel[], key: string): { code: string; keyid: string }[] {
  const having = (columnOf: (model: DataModel) => string) =>
    models.flatMap((model) =>
      db
        .list(`select keyid from ${tableOf(model)} where ${columnOf(model)} = ?`, key)
        .map((keyid) => ({ code: model.code, keyid })),
    )
  const found = having(() => 'keyid')
  return found.length ? found : having((model) => quoteName(model.key))
}
