/*
 * Looks up the check for a node's kind and returns what its settings lack, as faults with a text
 * and a tone. The checks for joins, aggregates and filters are written out, while those for plain
 * field lists are built by `filled` from a text and the keys it stands for. A join can report
 * several entries at once; the others stop at their first fault.
 */
import { isEmptyText } from '../blank'
import { say, type Words } from '../sentence'
import type { LinkFault } from './links'
import type { EtlMeta, FieldRecord } from './process'

type Check = (meta: EtlMeta) => LinkFault[]

const fault = (text: Words, tone: LinkFault['tone'] = 'failure'): LinkFault => ({ text, tone })

/** Each rule is held against the whole list before the next. One fails for a field that lacks any of its keys. */
const filled =
  (...rules: readonly [fault: (field: string) => Words, ...keys: (keyof FieldRecord)[]][]): Check =>
  ({ fields = [] }) => {
    // For `webapiin`, a first field without a title and a second without a name give the fault of
    // the name, since that rule comes first.
    for (const [faultOf, ...keys] of rules) {
      const field = fields.find((each) => keys.some((key) => isEmptyText(each[key])))
      if (field) return [fault(faultOf(String(field.fieldname ?? '')), 'warning')]
    }
    return []
  }

const join: Check = ({ name, linktype, deflink, maintable, linklist = [] }) => {
  if (linktype === 'userdef') return isEmptyText(deflink) ? [fault(say`自定义关联语句未填写`)] : []
  if (isEmptyText(maintable)) return [fault(say`主表未选择`)]
  return linklist.flatMap(({ tablename, linktype: way, linkfield = [] }) => {
    const gap = linkfield.findIndex(
      ({ leftfield, rightfield }) => isEmptyText(leftfield) || isEmptyText(rightfield),
    )
    if (name === 'link' && isEmptyText(way)) return [fault(say`表${tablename}未选择关联方式`)]
    // Has to come before `gap` is used: without conditions that is -1 too, and the entry would
    // pass as complete.
    if (!linkfield.length) return [fault(say`表${tablename}未设置关联条件`)]
    // `findIndex` counts from 0: a half-filled second condition gives 1 and is named as row 2.
    return gap < 0 ? [] : [fault(say`表${tablename}关联条件第${gap + 1}行设置不完整`)]
  })
}

const sum: Check = ({ fields = [] }) => {
  if (!fields.length) return [fault(say`字段列表为空`)]
  for (const { fieldname, sumtype, dbtype, bgroup } of fields) {
    // Holds for grouped fields too, and a field without a type fails as well. Counting a text
    // passes.
    if (sumtype === 'sum' && dbtype !== 'number') {
      return [fault(say`字段${fieldname}非数字类型，不能使用合计`)]
    }
    // Anything but `'1'` means not grouped, be it `'否'` or an absent mark.
    if (bgroup !== '1' && isEmptyText(sumtype))
      return [fault(say`字段${fieldname}非分组字段，需要指定聚合方式`)]
  }
  return []
}

/** Brackets are only counted, also those that stand behind a free condition. */
const filter: Check = ({ filtertype, deffilter, filterlist = [] }) => {
  if (filtertype === 'userdef' && isEmptyText(deffilter)) return [fault(say`请设定自定义过滤条件`)]
  // A free condition may stand without rows; both counts below are then 0 and agree.
  if (filtertype !== 'userdef' && !filterlist.length) return [fault(say`请设定过滤条件`)]
  const opened = filterlist.filter(({ left }) => left).length
  const closed = filterlist.filter(({ right }) => right).length
  return opened === closed ? [] : [fault(say`左右括号不匹配`)]
}

const lacking = {
  name: (field: string) => say`字段${field}未指定字段名`,
  title: (field: string) => say`字段${field}未指定字段名说明`,
  heading: (field: string) => say`字段${field}未指定Excel字段名`,
  type: (field: string) => say`字段${field}未指定字段类型`,
  width: (field: string) => say`字段${field}未指定字段说明或宽度`,
  target: (field: string) => say`字段${field}未指定目标字段名`,
}

const spreadsheet = filled(
  [lacking.name, 'fieldname'],
  [lacking.title, 'fieldtitle'],
  [lacking.heading, 'fieldtitle1'],
  [lacking.type, 'dbtype'],
)
const file = filled([lacking.width, 'width', 'fieldtitle'])

/**
 * A kind without an entry, such as `dataout`, is never at fault.
 */
const checks: Partial<Record<string, Check>> = {
  link: join,
  link1: join,
  sum,
  sum1: sum,
  filter,
  webapiin: filled([lacking.name, 'fieldname'], [lacking.title, 'fieldtitle'], [lacking.type, 'dbtype']),
  excelin: spreadsheet,
  csvin: spreadsheet,
  tableout: filled([lacking.target, 'tofieldname']),
  excelout: file,
  csvout: file,
}

/** What the settings in a node's field dialog lack. */
export const settingFaults = (meta: EtlMeta): LinkFault[] => checks[meta.name]?.(meta) ?? []
