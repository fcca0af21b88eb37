/*
 * Decides whether a caller sees the records at a map's node, and tells designers what is wrong
 * with the rights written there. Both work only while bauth is on, and both read menucode and
 * authsql. shownRecords turns a refusal into a query without rows, while rightsFault hands its
 * reason back as words.
 */
import { isOn } from '../../common/design'
import { faultIn } from '../../common/fault'
import type { MapNodeData } from '../../common/flow/map'
import { say, type Words } from '../../common/sentence'
import type { DataModel } from '../company/model'
import type { Db, Sql } from '../core/database'
import { refuse, type CallContext } from '../core/operation'
import { mayUse } from '../core/rights'
import { valuesOf } from '../flows/approvers'
import { readFlowCondition } from '../flows/conditions'
import { checkCondition, peopleWho } from '../flows/matching'
import { readableRecords } from '../rights/forms'

type Caller = Pick<CallContext, 'db' | 'user' | 'now'>

const nothing: Sql = { text: "select '' where 0", values: [] }

/** The records that the caller gets to see at a node. What the server can't make out about a node hides them all. */
export function shownRecords(data: MapNodeData, model: DataModel, caller: Caller): Sql {
  const fault = isOn(data.bauth) ? faultIn(() => checkRights(data, model, caller)) : undefined
  return fault === undefined ? readableRecords(model, caller) : nothing
}

/**
 * Both rights have to hold; an empty one is passed over. With authsql, the caller's code must be
 * among the people that the condition finds.
 */
function checkRights({ menucode = '', authsql = '' }: MapNodeData, model: DataModel, caller: Caller): void {
  const { db, user, now } = caller
  const denied = '没有查看的权限'
  if (menucode.trim() && !mayUse(user, menuRights(db, menucode.trim()))) refuse(denied)
  const condition = readFlowCondition(authsql)
  if (!condition) return
  const values = valuesOf(db, { model, key: '', person: user.code, now })
  if (!peopleWho(db, condition, values).includes(user.code)) refuse(denied)
}

/**
 * Only a missing value is refused here: empty rights get through the ?? and go on to mayUse.
 */
const menuRights = (db: Db, code: string): string =>
  db.value('select rights from menu where code = ?', code) ?? refuse(say`菜单[${code}]不存在`)

/** What is wrong with the rights that a designer wrote for a node. */
export function rightsFault(db: Db, data: MapNodeData, model: DataModel): Words | undefined {
  if (!isOn(data.bauth)) return undefined
  const { menucode = '', authsql = '' } = data
  return faultIn(() => {
    if (menucode.trim()) menuRights(db, menucode.trim())
    // The inner faultIn is there for the prefix: a bad condition is refused again under 权限控制SQL无效,
    // while a missing menu keeps its own words.
    const fault = faultIn(() => {
      const condition = readFlowCondition(authsql)
      if (condition) checkCondition(condition, 'people', { ...model, fields: [] })
    })
    if (fault) refuse(say`权限控制SQL无效：${fault}`)
  })
}
