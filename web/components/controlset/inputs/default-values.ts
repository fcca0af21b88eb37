import type { Choice } from '@/components/designer/panel/rows'

interface DefaultValue {
  code: string | null
  name: string
  kind: 'int' | 'date' | 'string' | 'common'
}

/** What a default value may stand for besides itself; the form puts in the user's own when it applies it. */
const defaultValues: readonly DefaultValue[] = [
  { code: '@@year', name: '系统当前日期年份', kind: 'int' },
  { code: '@@month', name: '系统当前日期月份', kind: 'int' },
  { code: '@@day', name: '系统当前日期天', kind: 'int' },
  { code: '@@curdate', name: '系统当前日期（短格式)', kind: 'date' },
  { code: '@@maker', name: '登录人员名称', kind: 'string' },
  { code: '@@opercode', name: '登录人员编码', kind: 'string' },
  { code: '@@corpid', name: '公司ID', kind: 'string' },
  { code: '@@corpcode', name: '公司编号', kind: 'string' },
  { code: '@@corpname', name: '公司名称', kind: 'string' },
  { code: '@@depid', name: '部门ID', kind: 'string' },
  { code: '@@depcode', name: '部门编号', kind: 'string' },
  { code: '@@depname', name: '部门名称', kind: 'string' },
  { code: '@@poscode', name: '职位编号', kind: 'string' },
  { code: '@@posname', name: '职位名称', kind: 'string' },
  { code: '@@loginyear', name: '系统登陆日期年份', kind: 'int' },
  { code: '@@loginmonth', name: '系统登陆日期月份', kind: 'int' },
  { code: '@@date', name: '系统登陆日期（短格式)', kind: 'date' },
  { code: '@@ip', name: '登录IP地址', kind: 'string' },
  { code: '', name: '无', kind: 'common' },
  { code: null, name: 'null', kind: 'common' },
]

const asChoice = ({ code, name }: DefaultValue): Choice => [code, name]

export const defaultChoices = defaultValues.map(asChoice)
export const dateDefaults = defaultValues
  .filter(({ kind }) => kind === 'date' || kind === 'common')
  .map(asChoice)
