/*
 * Runs `settingFaults` over a table of node names and settings and compares the texts of the
 * faults that come back. Small builders make the join entries, fields and bracket rows, so that a
 * case shows just what matters to it. A case without a text expects an empty list, and tones
 * aren't compared.
 */
import { expect, it } from 'vitest'
import { settingFaults } from './field-checks'
import type { EtlMeta, FieldRecord, FilterRow, JoinEntry } from './process'

const joined = (tablename: string, ...linkfield: JoinEntry['linkfield']): JoinEntry => ({
  tablename,
  linktype: 'left',
  linkfield,
})
const complete = { leftfield: 'a', rightfield: 'b' }
/**
 * A single blank counts as empty, so this condition lacks its right side.
 */
const half = { leftfield: 'a', rightfield: ' ' }
const field = (more: Partial<FieldRecord>): FieldRecord => ({ fieldname: 'x', ...more })
/**
 * A pair is two characters, left and right. The blank beside a bracket is trimmed to an empty
 * text, which isn't counted: `'( '` gives one opened and none closed.
 */
const brackets = (...pairs: string[]) =>
  pairs.map((pair) => ({ left: pair[0]?.trim(), right: pair[1]?.trim() }) as FilterRow)

const cases: [name: string, settings: Partial<EtlMeta>, ...texts: string[]][] = [
  ['link', { maintable: '' }, '主表未选择'],
  [
    'link',
    { maintable: 'a', linklist: [joined('b'), joined('c')] },
    '表b未设置关联条件',
    '表c未设置关联条件',
  ],
  ['link', { maintable: 'a', linklist: [{ ...joined('b'), linktype: '' }] }, '表b未选择关联方式'],
  ['link1', { maintable: 'a', linklist: [{ ...joined('b', complete), linktype: '' }] }],
  ['link', { maintable: 'a', linklist: [joined('b', complete, half)] }, '表b关联条件第2行设置不完整'],
  ['link', { linktype: 'userdef', deflink: ' ' }, '自定义关联语句未填写'],
  ['sum', { fields: [] }, '字段列表为空'],
  ['sum', { fields: [field({ sumtype: 'sum', dbtype: 'text' })] }, '字段x非数字类型，不能使用合计'],
  ['sum1', { fields: [field({ sumtype: 'count', dbtype: 'text' }), field({ bgroup: '1' })] }],
  ['sum1', { fields: [field({ bgroup: '否' })] }, '字段x非分组字段，需要指定聚合方式'],
  ['filter', { filterlist: [] }, '请设定过滤条件'],
  ['filter', { filterlist: brackets('( ', '( ', ' )') }, '左右括号不匹配'],
  ['filter', { filterlist: brackets(' )', '( ') }],
  ['filter', { filtertype: 'userdef', deffilter: 'a = 1', filterlist: brackets('( ') }, '左右括号不匹配'],
  [
    'webapiin',
    { fields: [field({ dbtype: 'text' }), field({ fieldname: '', fieldtitle: '名' })] },
    '字段未指定字段名',
  ],
  ['csvin', { fields: [field({ fieldtitle: '名', dbtype: 'text' })] }, '字段x未指定Excel字段名'],
  ['tableout', { fields: [field({ tofieldname: '' })] }, '字段x未指定目标字段名'],
  ['excelout', { fields: [field({ fieldtitle: '名' })] }, '字段x未指定字段说明或宽度'],
  ['dataout', { fields: [field({})] }],
]

it.each(cases)('%s %j', (name, settings, ...texts) => {
  // The order counts as well: two entries without conditions must give two faults, `b` before `c`.
  expect(settingFaults({ name, ...settings } as EtlMeta).map(({ text }) => String(text))).toEqual(texts)
})
