import type { DataSetDefinition, DataSetType } from '@common/wire/data-set'

type Check = [fault: string, isFaulty: (draft: DataSetDefinition, others: DataSetDefinition[]) => boolean]

/** Each data model, list and reference can be in a design once. */
const repeated =
  (key: 'crefertype' | 'clistcode' | 'cvoucherno'): Check[1] =>
  (draft, others) =>
    others.some((other) => other.ctype === draft.ctype && other[key] === draft[key])

const checks: Record<DataSetType, Check[]> = {
  refer: [
    ['参照类型未选择', ({ crefertype }) => !crefertype],
    ['参照类型编号重复', repeated('crefertype')],
  ],
  datalist: [
    ['列表编号未选择', ({ clistcode }) => !clistcode],
    ['列表编号重复', repeated('clistcode')],
  ],
  datamodel: [
    ['单据类型未选择', ({ cvoucherno }) => !cvoucherno],
    ['单据类型重复', repeated('cvoucherno')],
  ],
  datamaster: [
    ['查询语句未定义', ({ csql }) => !csql],
    [
      '只能存在一个主数据集',
      ({ cdscode }, others) =>
        others.some((other) => other.ctype === 'datamaster' && other.cdscode !== cdscode),
    ],
  ],
  ajax: [
    ['请求地址未输入', ({ cjsonurl, creqtype }) => !cjsonurl && !creqtype],
    ['返回对象未定义', ({ cscript }) => !cscript],
    ['请求参数未定义', ({ cparams }) => !cparams],
  ],
  script: [
    ['函数未定义', ({ cscript }) => !cscript],
    ['请求参数未定义', ({ cparams }) => !cparams],
  ],
  userdef: [['查询语句未定义', ({ csql }) => !csql]],
}

/** What keeps a definition from being saved; the first fault counts. */
export function faultOf(draft: DataSetDefinition, listed: readonly DataSetDefinition[]): string | undefined {
  if (!draft.cdscode) return '数据集编号未定义'
  const others = listed.filter(({ id }) => id !== draft.id)
  return checks[draft.ctype]?.find(([, isFaulty]) => isFaulty(draft, others))?.[0]
}
