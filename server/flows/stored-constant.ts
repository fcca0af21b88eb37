import { shortened } from '../../common/shortened'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import type { HeldValues } from './held-values'

/**
 * What a record holds for the value that somebody means: "stock" for "补充库存". Several are joined by ",", and "%" around
 * one stays. Nothing when the field can't hold it, or where nobody knows what it holds.
 */
export function storedConstant(db: Db, held: HeldValues | undefined, constant: string): string | undefined {
  if (!held) return undefined
  const [, before = '', text = '', after = ''] = /^(%?)(.*?)(%?)$/s.exec(constant) ?? []
  const code = codeOf(db, held, text) ?? codesOf(db, held, text)
  return code === undefined ? undefined : before + code + after
}

/** Two people may have one name: then only their codes tell them apart. */
function codeOf(db: Db, { rows }: HeldValues, text: string): string | undefined {
  const found = db.all<{ code: string }>(
    `select distinct code || '' as code from ${rows.text} where ? in (code, name, other) order by code = ? desc limit 2`,
    ...rows.values,
    text,
    text,
  )
  const [first, second] = found
  if (first && first.code !== text && second) refuse(`有多个“${shortened(text)}”，请填写编码`)
  return first?.code
}

function codesOf(db: Db, held: HeldValues, text: string): string | undefined {
  const codes = text.includes(',') ? text.split(',').map((part) => codeOf(db, held, part)) : [undefined]
  return codes.includes(undefined) ? undefined : codes.join()
}
