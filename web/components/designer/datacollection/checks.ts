/*
 * Finds the first reason not to save a data set: an empty code, then a setting that its type
 * needs, then a clash with the other listed definitions. Later steps run only when the earlier
 * ones find nothing.
 */
import { clashOf } from '@common/data-set-clash'
import type { DataSetDefinition, DataSetType } from '@common/wire/data-set'

type Check = [fault: string, isFaulty: (draft: DataSetDefinition) => boolean]

/**
 * Order matters within a type: an ajax draft with neither address nor script reports the address.
 * Once creqtype is set, no address is needed.
 */
const checks: Record<DataSetType, Check[]> = {
  refer: [['参照类型未选择', ({ crefertype }) => !crefertype]],
  datalist: [['列表编号未选择', ({ clistcode }) => !clistcode]],
  datamodel: [['单据类型未选择', ({ cvoucherno }) => !cvoucherno]],
  datamaster: [['查询语句未定义', ({ csql }) => !csql]],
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
  const missing = checks[draft.ctype]?.find(([, isFaulty]) => isFaulty(draft))?.[0]
  return (
    missing ??
    clashOf(
      draft,
      listed.filter(({ id }) => id !== draft.id),
    )
  )
}
