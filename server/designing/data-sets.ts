/*
 * Lets designers list, save and delete the data sets of a form. Saving turns what was sent into a
 * definition, puts it through a row of checks that each refuse by throwing, and then stores it in
 * one transaction with the changes that a new code brings to the design. The stamp handed out with
 * the list comes back with a save or deletion, where it is held against the stored row.
 */
import { randomUUID } from 'node:crypto'
import { clashOf } from '../../common/data-set-clash'
import { isOn } from '../../common/design'
import { faultIn } from '../../common/fault'
import { say } from '../../common/sentence'
import { dataSetTypes, type DataSetDefinition } from '../../common/wire/data-set'
import { companyOf } from '../company/company'
import { isQuery, targetOf } from '../company/data-sets'
import type { Db } from '../core/database'
import { making } from '../core/made-once'
import { operation, record, refuse, refuseUnknown, reply, text } from '../core/operation'
import { isClosedTo, mayUse } from '../core/rights'
import { noticeOf, oneAfterAnother } from '../core/said'
import { checkSeen, saveShared, stampOf, type SharedRow } from '../core/stamps'
import { checkDesigner, checkDesignReader, designLimit, noteDesigner } from '../forms/designs'
import { limitedRows, limitGaps } from '../forms/limit-gaps'
import { checkCompared, checkQueryCompares } from '../form-words/compared-names'
import { mayUseSource } from '../rights/access'
import { checkDesignerSql, storedQuery } from '../rights/designer-sql'
import { formsWithModel, formsShowing, type Caller } from '../rights/forms'
import { openTo } from '../rights/readable'
import { readLimit } from '../rights/limits'
import { dataSetsOf, formsOf } from '../rights/stored-forms'
import { followDataSet } from './renames'

type Sent = Record<string, unknown>

/**
 * One place says which row a data set is, so that listing, saving and deleting all speak of the
 * same stamp.
 */
const dataSetRow = (id: string): SharedRow => ({ table: 'form_data_sets', key: { id } })

/**
 * The id comes from the client, and the deletion goes by id alone. Without this, a designer of one
 * form could change another form's data set. An id that no row has yet passes.
 */
function checkOwner(db: Db, id: string, form: string): void {
  if (db.has('select 1 from form_data_sets where id = ? and form <> ?', id, form))
    refuse('这个数据集属于另一张窗体')
}

/**
 * Other properties are kept as sent. The checked ones stand after the spread, so that they replace
 * what came under the same names.
 */
function definitionOf(sent: Sent): DataSetDefinition {
  const { formid, id = '', cdscode, ctype } = sent
  if (!formid) refuse('没有指明窗体，数据集没有保存')
  if (!cdscode) refuse('数据集编号未定义')
  const type = dataSetTypes.find((known) => known === ctype) ?? refuse('数据集类型无效')
  return {
    ...sent,
    formid: text(String(formid), 'formid'),
    id: String(id),
    cdscode: text(String(cdscode), 'cdscode'),
    ctype: type,
    // Clients write it in several ways.
    bnotautoload: isOn(sent.bnotautoload),
  }
}

/**
 * A form opens what its data sets hold to its users, so a designer puts only there what they may use themselves. What
 * no form has shown yet is every designer's.
 */
function checkSource(definition: DataSetDefinition, caller: Caller): void {
  const { code, model, list, refer } = targetOf(companyOf(caller.db), definition)
  if (model) {
    // Suspended forms count, too: another one may be to take their place.
    const known = formsWithModel(caller.db, code)
    // One form that the user may use is enough, unless the model's own rights shut them out. With
    // no form at all `isOpen` is false too, which is why the refusal also asks for `known.length`.
    const isOpen =
      known.some(({ rights }) => mayUse(caller.user, rights)) && !isClosedTo(caller.user, model.rights)
    if (known.length && !isOpen) refuse(say`没有使用数据模型[${code}]的权限`)
  }
  if (list) {
    if (!mayUseSource(list, caller)) refuse(say`没有使用列表[${code}]的权限`)
    // The result of `formsShowing` is dropped, so the call matters only by what it throws. A list
    // in no form skips it, but has passed `mayUseSource` all the same.
    const isShown = [...formsOf(caller.db).values()].some((form) => form.lists.includes(list.name))
    if (isShown) formsShowing(list.name, caller)
  }
  if (refer && !mayUseSource(refer, caller)) refuse(say`没有使用参照[${code}]的权限`)
}

/** A slip in a code is found here, as one in a query is. What has gone from the company since may stay. */
function checkIsKnown(db: Db, set: DataSetDefinition, former: DataSetDefinition | undefined): void {
  const { code, model, list, refer } = targetOf(companyOf(db), set)
  if (!code || model || list || refer) return
  // The former definition is read with the new type, so that both codes are found in the same way.
  // If the list 'orders' is gone, a set that had it can still be saved, while changing the code to
  // 'order' is refused. A new set has no former one to excuse it.
  const isFormer = former && targetOf(companyOf(db), { ...former, ctype: set.ctype }).code === code
  const kind = set.ctype === 'datamodel' ? '数据模型' : set.ctype === 'datalist' ? '列表' : '参照'
  if (!isFormer) refuseUnknown(kind, code)
}

/** Found here, and not by those who open the form. */
function checkLimit(definition: DataSetDefinition, caller: Caller): void {
  const rows = limitedRows(definition, caller)
  if (!rows || !definition.clocksql?.trim()) return
  // Reading the condition and comparing its names both run inside `faultIn`, so that a fault in
  // either ends in the same refusal. A limit that is blank or has no rows to apply to was let
  // through above.
  const fault = faultIn(() => {
    const condition = readLimit(definition.clocksql ?? '')
    if (condition) checkCompared(caller, rows, condition)
  })
  if (fault) refuse(say`限定条件有误：${fault}`)
}

/** As `checkLimit` does, for a query of the data set's own. */
async function checkQuery(definition: DataSetDefinition, caller: Caller): Promise<void> {
  if (!isQuery(definition)) return
  const query = storedQuery(definition)
  // Has to be awaited before the next check, which then sees only a query that has passed this
  // one.
  await checkDesignerSql(caller, query, {}, openTo(caller.user))
  checkQueryCompares(caller, query)
}

export const dataSetOperations = [
  operation(
    'sysrun_getdatacollection',
    { fields: { formid: text }, right: 'designer' },
    ({ formid }, context) => {
      checkDesignReader(formid, context)
      const { db } = context
      return JSON.stringify(
        dataSetsOf(db, formid).map((set) => ({ ...set, stamp: stampOf(db, dataSetRow(set.id)) })),
      )
    },
  ),
  operation(
    'sysrun_savedatacollection',
    {
      fields: { ds: record, ...making },
      right: 'designer',
      changes: 'again',
      bodyLimit: designLimit,
    },
    async ({ ds: { stamp, ...ds }, ...tries }, { db, user, now }) => {
      const definition = definitionOf(ds)
      const { formid } = definition
      // The only await of this operation. From here to the end of the transaction no other request
      // of this process can come in between, so what the checks find still holds when the row is
      // stored. An await further down would end that.
      await checkQuery(definition, { db, user })
      checkDesigner(formid, { db, user })
      checkSource(definition, { db, user })
      checkLimit(definition, { db, user })
      // A new set takes the id that came with the try, so that a repeated try meets the same row;
      // a random id would make a second one.
      const id = definition.id || tries.newid || randomUUID()
      checkOwner(db, id, formid)
      const known = dataSetsOf(db, formid)
      const former = known.find((other) => other.id === id)
      checkIsKnown(db, definition, former)
      // The set itself is left out, or saving it again could clash with its own stored code. For a
      // new set `former` is undefined and all stay in.
      const others = known.filter((other) => other !== former)
      const clash = clashOf(definition, others)
      if (clash) refuse(clash)
      // The id is written into the definition as well, since a new set was sent without one.
      const columns = { form: formid, definition: JSON.stringify({ ...definition, id }) }
      // If following the new code fails, the saved row is undone too, so the design and its data
      // set don't drift apart.
      const saved = db.transaction(() => {
        const sent = { stamp: String(stamp ?? ''), ...tries }
        const next = saveShared(dataSetRow(id), columns, sent, { db, user, now })
        // A try that was held up on its way stores nothing.
        const code = dataSetsOf(db, formid).find((other) => other.id === id)?.cdscode
        // Compares with what is stored now, not with what was sent: from 'ds1' to a stored 'ds2'
        // the design follows, but if 'ds1' is still stored nothing is renamed.
        const isRenamed = former && code !== undefined && code !== former.cdscode
        return { stamp: next, design: isRenamed && followDataSet(former, code, { db, user, now }) }
      })
      noteDesigner(formid, { db, user, now })
      // Looked for after the transaction, so that the new definition counts. Gaps go along with
      // the reply as a notice and don't undo the save.
      const gaps = noticeOf(oneAfterAnother(limitGaps({ db, user }, formid)))
      return reply({ stamp: saved.stamp, ...gaps, ...(saved.design && { design: saved.design }) })
    },
  ),
  operation(
    'sysrun_deldatacollection',
    { fields: { ds: record }, right: 'designer', changes: 'again', bodyLimit: designLimit },
    ({ ds }, { db, user, now }) => {
      const formid = String(ds.formid ?? '')
      checkDesigner(formid, { db, user })
      const id = String(ds.id ?? '')
      // The right was checked for the form that the client named, so the row must be shown to
      // belong to that form before it goes.
      checkOwner(db, id, formid)
      checkSeen(db, dataSetRow(id), String(ds.stamp ?? ''))
      db.run('delete from form_data_sets where id = ?', id)
      noteDesigner(formid, { db, user, now })
    },
  ),
]
