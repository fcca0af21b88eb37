/** What a filter compares with; "*" stands for the value. */
export const comparetext = [
  { code: '=', value: "=N'*'" },
  { code: '>', value: ">N'*'" },
  { code: '>=', value: ">=N'*'" },
  { code: '<', value: "<N'*'" },
  { code: '<=', value: "<=N'*'" },
  { code: '!=', value: "!=N'*'" },
  { code: '左包含', value: " like N'*%' " },
  { code: '右包含', value: "like N'%*'" },
  { code: '包含', value: "like N'%*%'" },
] as const

export const contains = "like N'%*%'"
/** Of rows that the user adds, and of the one that is left after clearing: stored conditions hold them too. */
export const containsPlain = "like '%*%'"
export const equalsPlain = "='*'"

/** As a field offers them: one without its "N" is called like the one with it, an unknown one shows as it is. */
export const comparisonChoices = (chosen: string): { label: string; value: string }[] =>
  comparetext.map(({ code, value }) => ({
    label: code,
    value: value.replace("N'", "'") === chosen ? chosen : value,
  }))

const known = new Set<string>([...comparetext.map(({ value }) => value), containsPlain, equalsPlain])

export const isComparison = (template: string): boolean => known.has(template)

/** Values that a solution's fields may begin with. */
export const defaultValues = [
  { code: '@@year', name: '系统当前日期年份', type: 'int' },
  { code: '@@month', name: '系统当前日期月份', type: 'int' },
  { code: '@@day', name: '系统当前日期天', type: 'int' },
  { code: '@@curdate', name: '系统当前日期（短格式)', type: 'date' },
  { code: '@@maker', name: '登录人员名称', type: 'string' },
  { code: '@@opercode', name: '登录人员编码', type: 'string' },
  { code: '@@corpcode', name: '公司编号', type: 'string' },
  { code: '@@corpname', name: '公司名称', type: 'string' },
  { code: '@@depcode', name: '部门编号', type: 'string' },
  { code: '@@depname', name: '部门名称', type: 'string' },
  { code: '@@poscode', name: '职位编号', type: 'string' },
  { code: '@@posname', name: '职位名称', type: 'string' },
  { code: '@@loginyear', name: '系统登陆日期年份', type: 'int' },
  { code: '@@loginmonth', name: '系统登陆日期月份', type: 'int' },
  { code: '@@date', name: '系统登陆日期（短格式)', type: 'date' },
] as const
