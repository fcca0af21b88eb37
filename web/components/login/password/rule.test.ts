// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { newPasswordFault, ruleItems, usedPasswordFault, type PasswordRule } from './rule'

/**
 * `PwdChar` is a list of characters and no pattern: '.*' asks for a dot or an asterisk. Capitals
 * aren't named, so they count for nothing here.
 */
const rule: PasswordRule = { PwdLen: '6', PassCount: 2, PwdChar: '.*', PwdNum: 'true', PwdLowerCase: 'true' }
const capitals: PasswordRule = { ...rule, PwdCapital: 'true' }

// 'ABCDE1' shows one kind under `rule`, its digit, and two under `capitals`. The hyphen in
// 'abcde-' isn't listed, which leaves one kind. Under an empty rule both limits are NaN, no
// comparison holds, and 'a' passes.
test.each<[password: string, rule: PasswordRule, fault: string]>([
  ['', {}, '密码不能为空'],
  ['abc12', rule, '密码长度不能小于6'],
  ['abcdef', rule, '密码复杂度不满足方案个数2'],
  ['ABCDE1', rule, '密码复杂度不满足方案个数2'],
  ['ABCDE1', capitals, ''],
  ['abcde*', rule, ''],
  ['abcde-', rule, '密码复杂度不满足方案个数2'],
  ['a', {}, ''],
])('the password %s just used under %o', (password, asked, fault) => {
  expect(usedPasswordFault(password, asked)).toBe(fault)
})

// Each row changes a few values of an acceptable base, and the first check that fails gives the
// message. An empty old password counts as similar because every string includes ''. Without a
// rule the level is never >= NaN, so here, unlike above, the password is refused. Fixed kinds
// number four, so a count of 5 can't be reached.
test.each<[what: string, changed: Partial<Parameters<typeof newPasswordFault>[0]>, fault: string]>([
  ['nothing typed', { password: '' }, '密码不能为空'],
  ['too short', { password: 'ab1' }, '密码长度不能小于6'],
  ['the old one with more', { password: 'secret99', old: 'secret' }, '新密码不能与旧密码相似'],
  ['a part of the old one', { old: 'xabcde12' }, '新密码不能与旧密码相似'],
  ['no old one', { old: '' }, '新密码不能与旧密码相似'],
  ['another confirmation', { confirmation: 'abcde13' }, '密码不一致'],
  ['one kind', { password: 'abcdef', confirmation: 'abcdef' }, '密码复杂度不满足方案个数'],
  ['no rule', { rule: {} }, '密码复杂度不满足方案个数'],
  ['letters and digits', {}, ''],
  ['fixed kinds need a special character first', { kinds: 'fixed', old: '' }, '不合法'],
  ['four fixed kinds', { ...twice('Ab1*xyz'), kinds: 'fixed', rule: { ...rule, PassCount: '4' } }, ''],
  [
    'five of them',
    { ...twice('Ab1*xyz'), kinds: 'fixed', rule: { PassCount: 5 } },
    '密码复杂度不满足方案个数',
  ],
])('a new password: %s', (_, changed, fault) => {
  expect(newPasswordFault({ ...twice('abcde12'), old: 'secret', rule, kinds: 'rule', ...changed })).toBe(
    fault,
  )
})

/**
 * Rows that should get past the comparison with the confirmation need both fields changed
 * together.
 */
function twice(password: string) {
  return { password, confirmation: password }
}

test('only the kinds that the rule names are listed', () => {
  expect(ruleItems(rule).map(({ name, detail }) => name + detail)).toEqual([
    '特殊字符:.*',
    '数字',
    '小写字母',
  ])
})
