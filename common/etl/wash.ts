import { isBlank } from '../blank'
import { freeNumber } from '../control-names'
import { foldCase } from '../fold-case'
import { taken } from './field-lists'
import type { FieldRecord, WashColumn, WashItem, WashRule, WashSettings } from './process'
import { typeAfter } from './wash-types'

export interface WashRuleGroup {
  class: string
  /** Copied when one is chosen. */
  items: readonly WashRule[]
}

const rule = (name: string, title: string, des: string, settings: Partial<WashRule>): WashRule => ({
  name,
  title,
  des,
  ...settings,
})
/** What most rules begin with beside their settings. */
const noted = { desc: '', optype: 'normal', defscript: '' }
/** Of those that read one field. */
const ofField = { ...noted, fieldname: '' }

const newcols: WashColumn[] = [
  { sortno: 10, fieldname: '_col1', fieldtitle: '字段说明1' },
  { sortno: 20, fieldname: '_col2', fieldtitle: '字段说明2' },
]

/** The rules by which a node can clean its rows. */
export const washruleitems: readonly WashRuleGroup[] = [
  {
    class: '字段操作',
    items: [
      rule('coltocols_split', '按分隔符拆分多列', '将指定列按照内容拆分生成多个新列', {
        ...ofField,
        splitchar: '',
        newcols,
      }),
      rule('coltocols_char', '按两端字符拆分多列', '将指定列按照前后特殊字符之间的内容拆分生成多个列', {
        ...ofField,
        splitchar: '',
        splitchar1: '',
        newcols,
      }),
      rule('colscombine', '多字段合并', '将多字段合并生成一个字段', { ...ofField, newcols, splitchar: '' }),
      rule('coldelete', '删除字段', '将字段移除', { cols: [] }),
      rule('colcompare', '字段比较', '字段比较，结果生成新字段', {
        ...ofField,
        fieldname1: '',
        trueval: '1',
        falseval: '0',
        newfieldname: '',
        newfieldtitle: '',
      }),
    ],
  },
  {
    class: '字段内容操作',
    items: [
      rule('padding', '字段填充补齐', '将字段值填充指定的字符串', {
        ...ofField,
        paddingstr: '',
        paddingway: 'left',
        locklen: 0,
        maxlen: 2,
      }),
      rule('replace', '字符替换', '将字段值替换成指定的字符串', {
        ...ofField,
        replacestr: '',
        replaceway: 'left',
        newstr: '',
      }),
      rule('addstr', '前后位置添加字符串', '字段值前后添加字符串', { ...ofField, leftstr: '', rightstr: '' }),
      rule('delstr', '删除指定数量字符', '在字段值前面或后面删除指定数量的字符', {
        ...ofField,
        delnum: 1,
        delway: 'left',
      }),
      rule('nullreplace', 'Null值转换', '将字段值为null的转换为指定字符', { desc: '', cols: [] }),
      rule('blankreplace', '删除空格', '将字段值中的空格删除', { desc: '', delway: 'startend', cols: [] }),
      rule('fulltohalf', '全角转半角', '将字段值中的全角字符转为半角字符', {
        desc: '',
        cols: [],
        delway: 'startend',
      }),
      rule('dateformat', '日期格式转换', '将字符串转换为统一格式的日期', {
        ...noted,
        cols: [],
        delnum: 1,
        delway: 'left',
      }),
      rule('datadim', '数据模糊化', '将字符串指定一段进行模糊化', {
        ...ofField,
        startnum: 1,
        dimlen: 1,
        dimchar: '',
      }),
      rule('md5', '转为md5值', '将字符串转为md5值', { ...noted, cols: [] }),
      rule('hash', '转为哈希值', '将字符串转为哈希值', { ...noted, cols: [] }),
      rule('cusvalue', '自定义转换', '通过js代码逻辑将指定字段值转换为目标值', { ...noted, cols: [] }),
    ],
  },
]

/** The fields that a rule adds. Those without a name are not there yet. */
function addedFields(data: WashRule, count: number): FieldRecord[] {
  const { fieldname = '', fieldtitle, newfieldname = '', newfieldtitle } = data
  const dbtype = 'text'
  switch (data.name) {
    case 'coltocols_split':
    case 'coltocols_char':
      return (data.newcols ?? []).map((column) => ({
        sortno: 10,
        fieldname: column.fieldname,
        fieldtitle: column.fieldtitle,
        dbtype,
      }))
    case 'colscombine':
      return [{ sortno: 10 * (count + 1), fieldname, fieldtitle, dbtype }]
    case 'colcompare':
      return [{ sortno: 10, fieldname: newfieldname, fieldtitle: newfieldtitle, dbtype }]
    default:
      return []
  }
}

/** A rule with other names for the fields that it reads. */
export function ruleReading(rule: WashRule, nameOf: (name: string) => string): WashRule {
  const named = <Field extends { fieldname: string }>(list: Field[] = []) =>
    list.map((field) => ({ ...field, fieldname: nameOf(field.fieldname) }))
  const { name, cols, newcols, fieldname = '', fieldname1, paddingfields } = rule
  if (cols) return { ...rule, cols: named(cols) }
  if (name === 'colscombine') return { ...rule, newcols: named(newcols) }
  if (name === 'padding') {
    return Array.isArray(paddingfields) ? { ...rule, paddingfields: paddingfields.map(nameOf) } : rule
  }
  const compared = typeof fieldname1 === 'string' ? { fieldname1: nameOf(fieldname1) } : {}
  return { ...rule, fieldname: nameOf(fieldname), ...compared }
}

/** The names of the fields that a rule finds. */
function fieldsBefore(settings: WashSettings, item: WashItem): Set<string> {
  const { washitems = [] } = settings
  const before = washfields({ ...settings, washitems: washitems.slice(0, washitems.indexOf(item)) })
  return new Set(before.map(({ fieldname }) => fieldname))
}

function fieldsRead(rule: WashRule): string[] {
  const names: string[] = []
  ruleReading(rule, (name) => (names.push(name), name))
  return names.filter((name) => !isBlank(name))
}

/** What a rule reads, though it neither enters the node nor comes from a rule before. */
export function missingFields(settings: WashSettings, item: WashItem): string[] {
  const known = fieldsBefore(settings, item)
  return fieldsRead(item.data).filter((name) => !known.has(name))
}

/** The fields whose values are lost to those that a rule adds under their names. What it reads, it means to change. */
export function overwrittenFields(settings: WashSettings, item: WashItem): string[] {
  const known = new Set(Array.from(fieldsBefore(settings, item), foldCase))
  const read = fieldsRead(item.data).map(foldCase)
  return addedFields(item.data, 0)
    .map(({ fieldname }) => fieldname)
    .filter((name) => known.has(foldCase(name)) && !read.includes(foldCase(name)))
}

/** A rule of the catalogue, whose suggested names no field has yet. */
export function withFreeNames(rule: WashRule, fields: readonly FieldRecord[]): WashRule {
  if (rule.id || !rule.name.startsWith('coltocols')) return rule
  const taken = new Set(fields.map(({ fieldname }) => fieldname))
  let number = 0
  const freeName = () => `_col${(number = freeNumber(number, (each) => taken.has(`_col${each}`)))}`
  return { ...rule, newcols: rule.newcols?.map((column) => ({ ...column, fieldname: freeName() })) }
}

/** The fields that leave a node: those that enter it, as its rules change them, in the order given by `fields1`. */
export function washfields({ washitems, fieldsori = [], fields1 = [] }: WashSettings): FieldRecord[] {
  if (!washitems) return []
  let fields = fieldsori.map(taken)
  for (const { data } of washitems) {
    for (const field of fields) {
      const type = typeAfter(data, field.fieldname, field.dbtype)
      // Designers call both dates.
      field.dbtype = type === 'datetime' ? 'date' : type
    }
    for (const field of addedFields(data, fields.length)) {
      const known = fields.find(({ fieldname }) => fieldname === field.fieldname)
      if (known) known.dbtype = field.dbtype
      else if (!isBlank(field.fieldname)) fields.push(field)
    }
    if (data.name !== 'coldelete') continue
    const deleted = new Set(data.cols?.map(({ fieldname }) => fieldname))
    fields = fields.filter(({ fieldname }) => !deleted.has(fieldname))
  }
  for (const field of fields) {
    const ordered = fields1.find(({ fieldname }) => fieldname === field.fieldname)
    if (ordered) field.sortno = ordered.sortno
  }
  return fields
}
