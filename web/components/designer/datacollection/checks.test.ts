/*
 * Feeds drafts through faultOf against two stored definitions and compares the first fault it
 * gives, or undefined for a draft that may be saved. Each case lists only what differs from a new
 * ajax definition with the code "new".
 */
import { expect, test } from 'vitest'
import type { DataSetDefinition } from '@common/wire/data-set'
import { faultOf } from './checks'
import { newDefinition } from './definition'

const stored: DataSetDefinition[] = [
  { formid: 'f', id: '1', cdscode: 'order', ctype: 'datamodel', cvoucherno: 'order' },
  { formid: 'f', id: '2', cdscode: 'main', ctype: 'datamaster', csql: 'select 1' },
]

/**
 * A case without an id is checked against both stored rows, since a new definition has the id "".
 * "Main" clashes with "main", so upper and lower case count as the same.
 */
const cases: [fault: string | undefined, draft: Partial<DataSetDefinition>][] = [
  ['数据集编号未定义', { cdscode: '' }],
  ['请求地址未输入', { cjsonurl1: 'plat/x', cscript: 'return obj' }],
  ['返回对象未定义', { creqtype: '3td' }],
  [undefined, { creqtype: '3td', cscript: 'return obj' }],
  ['单据类型重复', { ctype: 'datamodel', cvoucherno: 'order' }],
  ['只能存在一个数据模型', { ctype: 'datamodel', cvoucherno: 'visit' }],
  // Its own record is no other one, and another type may have the same code.
  [undefined, { id: '1', ctype: 'datamodel', cvoucherno: 'order' }],
  [undefined, { ctype: 'datalist', clistcode: 'order' }],
  ['只能存在一个主数据集', { ctype: 'datamaster', csql: 'select 2' }],
  [undefined, { cdscode: 'main', ctype: 'datamaster', csql: 'select 2' }],
  ['查询语句未定义', { ctype: 'userdef' }],
  ['数据集编号重复', { cdscode: 'Main', ctype: 'userdef', csql: 'select 1' }],
  [undefined, { cdscode: 'main', ctype: 'datalist', clistcode: 'order_list' }],
]

test.each(cases)('%s: %o', (fault, draft) => {
  expect(faultOf({ ...newDefinition('f'), cdscode: 'new', ...draft }, stored)).toBe(fault)
})
