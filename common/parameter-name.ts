/** How the name of a parameter is written in queries and conditions, as a pattern. */
export const parameterName = String.raw`[\p{L}_][\p{L}\p{N}_]*`

const whole = new RegExp(`^${parameterName}$`, 'u')

/** Why nothing can be written that stands for a parameter of this name. */
export function parameterNameFault(name: string): string | undefined {
  if (!whole.test(name)) return '参数名称只能由文字、数字和下划线组成，且不能以数字开头'
  return /^sys_/i.test(name) ? '以sys_开头的参数名称由系统使用' : undefined
}
