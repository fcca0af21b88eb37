export interface ValidationRule {
  /** The text of a regular expression. */
  code: string
  name: string
}

const rules: readonly Readonly<ValidationRule>[] = [
  { name: 'email', code: String.raw`^([A-Za-z0-9_\-\.])+\@([A-Za-z0-9_\-\.])+\.([A-Za-z]{2,4})$` },
  {
    name: '手机号',
    code: String.raw`^((13[0-9])|(19[0-9])|(16[0-9])|(17[0-9])|(14[5|7])|(15([0-9]))|(18[0-9]))\d{8}$`,
  },
  {
    name: '身份证号',
    code: String.raw`^[1-9]\d{5}(18|19|([23]\d))\d{2}((0[1-9])|(10|11|12))(([0-2][1-9])|10|20|30|31)\d{3}[0-9Xx]$`,
  },
  {
    name: 'IPv4地址',
    code: String.raw`^(?:(?:25[0-5]|2[0-4][0-9]|[01]?[0-9][0-9]?)\.){3}(?:25[0-5]|2[0-4][0-9]|[01]?[0-9][0-9]?)$`,
  },
  { name: '十六进制颜色', code: '^#?([a-fA-F0-9]{6}|[a-fA-F0-9]{3})$' },
  { name: 'QQ号码', code: '^[1-9][0-9]{4,10}$' },
  { name: '微信号', code: '^[a-zA-Z]([-_a-zA-Z0-9]{5,19})+$' },
  {
    name: '车牌号',
    code: '^(([京津沪渝冀豫云辽黑湘皖鲁新苏浙赣鄂桂甘晋蒙陕吉闽贵粤青藏川宁琼使领][A-Z](([0-9]{5}[DF])|([DF]([A-HJ-NP-Z0-9])[0-9]{4})))|([京津沪渝冀豫云辽黑湘皖鲁新苏浙赣鄂桂甘晋蒙陕吉闽贵粤青藏川宁琼使领][A-Z][A-HJ-NP-Z0-9]{4}[A-HJ-NP-Z0-9挂学警港澳使领]))$',
  },
  { name: '邮编', code: String.raw`^\d{6}$` },
  { name: '字母', code: '^[a-zA-Z]+$' },
  { name: '无', code: '' },
]

/** A new copy of the patterns that the form designer offers for an input; the last one stands for none. */
export function commonRules(): ValidationRule[] {
  return rules.map((rule) => ({ ...rule }))
}
