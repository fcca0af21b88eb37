import { randomUUID } from 'node:crypto'
import { clashOf } from '../../common/data-set-clash'
import { isOn } from '../../common/design'
import { faultIn } from '../../common/fault'
import { say } from '../../common/sentence'
import { dataSetTypes, type DataSetDefinition } from '../../common/wire/data-set'
import { companyOf } from '../company/company'
import { isQuery } from '../company/data-sets'
import type { Db } from '../core/database'
import { making } from '../core/made-once'
import { operation, record, refuse, refuseUnknown, reply, text } from '../core/operation'
import { isClosedTo, mayUse } from '../core/rights'
import { checkSeen, saveShared, stampOf, type SharedRow } from '../core/stamps'
import { checkDesigner, checkDesignReader, designLimit, noteDesigner } from '../forms/designs'
import { checkCompared, checkQueryCompares, rowsOfModel, rowsOfSource } from '../form-words/compared-names'
import { mayUseSource } from '../rights/access'
import { checkDesignerSql, storedQuery } from '../rights/designer-sql'
import { formsWithModel, formsShowing, type Caller } from '../rights/forms'
import { openTo } from '../rights/readable'
import { readLimit } from '../rights/limits'
import { dataSetsOf, formsOf } from '../rights/stored-forms'
import { followDataSet } from './renames'

type Sent = Record<string, unknown>

const dataSetRow = (id: string): SharedRow => ({ table: 'form_data_sets', key: { id } })

function checkOwner(db: Db, id: string, form: string): void {
  if (db.one('select 1 from form_data_sets where id = ? and form <> ?', id, form))
    refuse('这个数据集属于另一张窗体')
}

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
  const { ctype, cvoucherno = '', clistcode = '', crefertype = '' } = definition
  const { models, lists, refers } = companyOf(caller.db)
  const model = ctype === 'datamodel' ? models.get(cvoucherno) : undefined
  if (model) {
    // Suspended forms count, too: another one may be to take their place.
    const known = formsWithModel(caller.db, cvoucherno)
    const isOpen =
      known.some(({ rights }) => mayUse(caller.user, rights)) && !isClosedTo(caller.user, model.rights)
    if (known.length && !isOpen) refuse(say`没有使用数据模型[${cvoucherno}]的权限`)
  }
  if (ctype === 'datalist') {
    const name = clistcode.toLowerCase()
    const list = lists.get(name)
    if (list && !mayUseSource(list, caller)) refuse(say`没有使用列表[${clistcode}]的权限`)
    if ([...formsOf(caller.db).values()].some((form) => form.lists.includes(name))) formsShowing(name, caller)
  }
  const refer = ctype === 'refer' ? refers.get(crefertype.toLowerCase()) : undefined
  if (refer && !mayUseSource(refer, caller)) refuse(say`没有使用参照[${crefertype}]的权限`)
}

/** A slip in a code is found here, as one in a query is. What has gone from the company since may stay. */
function checkIsKnown(db: Db, set: DataSetDefinition, former: DataSetDefinition | undefined): void {
  const { models, lists, refers } = companyOf(db)
  const check = (kind: string, setting: 'cvoucherno' | 'clistcode' | 'crefertype', isKnown: boolean) => {
    const code = set[setting]
    if (code && !isKnown && code !== former?.[setting]) refuseUnknown(kind, code)
  }
  const { ctype, cvoucherno = '', clistcode = '', crefertype = '' } = set
  if (ctype === 'datamodel') check('数据模型', 'cvoucherno', models.has(cvoucherno))
  if (ctype === 'datalist') check('列表', 'clistcode', lists.has(clistcode.toLowerCase()))
  if (ctype === 'refer') check('参照', 'crefertype', refers.has(crefertype.toLowerCase()))
}

/** The rows that a restricting condition is about. */
function limitedRows({ ctype, cvoucherno = '', clistcode = '' }: DataSetDefinition, caller: Caller) {
  const { models, lists } = companyOf(caller.db)
  const model = ctype === 'datamodel' ? models.get(cvoucherno) : undefined
  if (model) return rowsOfModel(caller, model).get('')
  const list = ctype === 'datalist' ? lists.get(clistcode.toLowerCase()) : undefined
  return list && rowsOfSource(caller, list)
}

/** Found here, and not by those who open the form. */
function checkLimit(definition: DataSetDefinition, caller: Caller): void {
  const rows = limitedRows(definition, caller)
  if (!rows || !definition.clocksql?.trim()) return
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
      await checkQuery(definition, { db, user })
      checkDesigner(formid, { db, user })
      checkSource(definition, { db, user })
      checkLimit(definition, { db, user })
      const id = definition.id || tries.newid || randomUUID()
      checkOwner(db, id, formid)
      const known = dataSetsOf(db, formid)
      const former = known.find((other) => other.id === id)
      checkIsKnown(db, definition, former)
      const others = known.filter((other) => other !== former)
      const clash = clashOf(definition, others)
      if (clash) refuse(clash)
      const columns = { form: formid, definition: JSON.stringify({ ...definition, id }) }
      const saved = db.transaction(() => {
        const sent = { stamp: String(stamp ?? ''), ...tries }
        const next = saveShared(dataSetRow(id), columns, sent, { db, user, now })
        // A try that was held up on its way stores nothing.
        const code = dataSetsOf(db, formid).find((other) => other.id === id)?.cdscode
        const isRenamed = former && code !== undefined && code !== former.cdscode
        return { stamp: next, design: isRenamed && followDataSet(former, code, { db, user, now }) }
      })
      noteDesigner(formid, { db, user, now })
      return reply({ stamp: saved.stamp, ...(saved.design && { design: saved.design }) })
    },
  ),
  operation(
    'sysrun_deldatacollection',
    { fields: { ds: record }, right: 'designer', changes: 'again', bodyLimit: designLimit },
    ({ ds }, { db, user, now }) => {
      const formid = String(ds.formid ?? '')
      checkDesigner(formid, { db, user })
      const id = String(ds.id ?? '')
      checkOwner(db, id, formid)
      checkSeen(db, dataSetRow(id), String(ds.stamp ?? ''))
      db.run('delete from form_data_sets where id = ?', id)
      noteDesigner(formid, { db, user, now })
    },
  ),
]
