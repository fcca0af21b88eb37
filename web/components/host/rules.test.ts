// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { alertBox } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { commonRules } from '@/lib/format/rules'
import { callOperation } from '@/lib/request/operation'
import { formFault } from './field-rules'
import { rules } from './rules'
import { fakeHost } from './testing'

// Vitest lifts these mocks above the imports, so the rules under test already get the fake
// `callOperation`. The rest of the module stays real.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages', async (original) => ({ ...(await original()), alertBox: vi.fn() }))

const need = { required: true }
/**
 * A function, because the tests and the host write into these descriptors: a shared list, or a
 * shared `need`, would carry a changed pattern or visibility into the next form.
 */
const inputs = () => [
  { field: 'name', title: '名称', type: 'text', options: { ...need } },
  { field: 'qty', title: '数量', type: 'number', options: { ...need } },
  { field: 'zip', title: '邮编', type: 'text', regex: '^\\d+$' },
  { field: 'memo', title: '备注', type: 'text' },
  { field: 'day', title: '日期', type: 'date', isfilter: 1, options: { ...need } },
]

function formOf(data: object) {
  const host = fakeHost([rules], { inputControls: inputs() })
  Object.assign(host.data, data)
  return host
}

// Forgets the calls of earlier tests, on which `toHaveBeenCalledOnce` and `lastCall` depend.
beforeEach(() => vi.clearAllMocks())

test('what the step of an approver requires is required like the rest', () => {
  // The design requires the name and the quantity, which the step keeps closed.
  const host = formOf({ name: '', memo: '' })
  Object.assign(host, { isapproving: true, approvehead: { require: ['memo'] } })
  host.setRules()
  // The memo has no options of its own, so its rule comes from `require` alone. Name and quantity
  // are unfilled too, but get no rule.
  expect([host.checkValidate(), host.fieldErrors]).toEqual([false, { memo: '备注不能为空' }])
})

test('the rules of the design check the record at once', () => {
  const host = formOf({ name: '', qty: 0, zip: 'abc', memo: '' })
  host.setRules()
  expect(host.checkValidate()).toBe(false)
  // Checking again must not list a finding twice: `note` skips those that `formError` already has.
  expect(host.checkValidate()).toBe(false)
  // A quantity of 0 counts as filled under `setRules`, while `changeRule` refuses it. The day is
  // required but a filter, so it gets no rule.
  expect(host.fieldErrors).toEqual({ name: '名称不能为空', zip: '邮编格式不正确' })
  expect(host.formError).toEqual(['[名称] 不能为空', '[邮编] 格式不正确'])

  host.data.name = 'a'
  // Only the named fields are checked anew: the name loses its error, and that of the zip stays.
  host.validateField(['name', 'memo'])
  expect(host.fieldErrors).toEqual({ zip: '邮编格式不正确' })
  host.data.zip = ''
  expect(host.checkValidate()).toBe(true)
  // As fields for several choices begin.
  host.data.name = []
  expect(host.checkValidate()).toBe(false)
})

test('a script may say what must be filled', () => {
  const host = formOf({ name: '', qty: 0, zip: '', memo: [] })
  // This drops the rules of the design first, so the empty name passes here.
  host.changeRule(['qty', 'zip', 'memo'])
  expect(host.checkValidate()).toBe(false)
  expect(host.fieldErrors).toEqual({ qty: '数量不能为空', zip: '邮编不能为空', memo: '备注不能为空' })
  // With a pattern, `required` still follows the design; that the script listed the zip goes into
  // `mustFill`, which refuses the empty value.
  expect(host.rules.zip?.[0]?.required).toBe(false)

  host.changeRule([])
  // Only the zip keeps a rule, for its pattern, and being empty it passes.
  expect([Object.keys(host.rules), host.fieldErrors, host.checkValidate()]).toEqual([['zip'], {}, true])

  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
  const validator = () => {
    throw new Error('坏了')
  }
  host.rules = { name: [{ required: true, message: '请填写' }], qty: [{ required: false, validator }] }
  // `clearValidate` leaves `formError` alone, and `checkValidate` copies the field errors into it
  // only when it is empty. Without this the findings from above would remain.
  host.formError = []
  expect([host.checkValidate(), host.fieldErrors]).toEqual([false, { name: '请填写', qty: '坏了' }])
  expect(host.formError).toEqual(['请填写', '坏了'])
})

test('nobody has to fill what the model has lost', () => {
  const host = formOf({ name: '', qty: 0 })
  host.lostfields.head = ['name']
  host.changeRule(['name', 'qty'])
  expect([host.checkValidate(), host.fieldErrors]).toEqual([false, { qty: '数量不能为空' }])
})

test('a pattern that is none is told and blocks nobody', () => {
  const host = formOf({ zip: '1' })
  Object.assign(host.inputControls[2] ?? {}, { regex: '(' })
  host.changeRule([])
  expect(host.checkValidate()).toBe(true)
  // `changeRule` clears the rules before it makes them, and the user must still hear of the
  // pattern just once.
  expect(alertBox).toHaveBeenCalledOnce()
  expect(String(vi.mocked(alertBox).mock.lastCall?.[0])).toMatch(/^邮编正则表达式不正确/)
})

test.each(commonRules())('the preset $name refuses a long text at once', ({ code }) => {
  const start = performance.now()
  // 70 characters that many patterns accept, then one that they refuse: a pattern that backtracks
  // badly would try countless splits here. A preset with an empty code refuses nothing.
  const isFaulty = Boolean(formFault({ regex: code }, `${'a1'.repeat(35)}!`))
  expect([isFaulty, performance.now() - start < 1000]).toEqual([code !== '', true])
})

test('fields are shown and locked by name, all but filters without one', () => {
  const host = formOf({})
  const having = (option: string, value: boolean) =>
    host.inputControls.filter(({ options }) => options?.[option] === value).map(({ field }) => field)
  // An empty list means all inputs but filters; the next call names the day and so reaches it.
  host.setHeadReadonly([], true)
  host.setHeadReadonly(['name', 'day'], false)
  expect([having('breadonly', true), having('breadonly', false)]).toEqual([
    ['qty', 'zip', 'memo'],
    ['name', 'day'],
  ])
})

test('hidden fields that did not come are asked for before the user chooses others', async () => {
  const host = formOf({})
  Object.assign(host, { formid: 'f', lacksHiddenItems: true })
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await host.setHeadFieldVisible()
  // After the failed request `lacksHiddenItems` stays true, so the next call asks again.
  expect(host.headFieldVisible).toBe(false)
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: { memo: true } })
  await host.setHeadFieldVisible()
  expect([host.headFieldVisible, host.headHiddenItems]).toEqual([true, { memo: true }])
})

test('the hidden fields of a user are stored and applied', async () => {
  const host = formOf({})
  // The name has become required since.
  const headHiddenItems = { memo: true, zip: false, name: true }
  Object.assign(host, { formid: 'f', headHiddenItems, headFieldVisible: true })
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '没有权限' })
  await host.saveHeadHiddenItems({ zip: true })
  // A refused save returns before `{ zip: true }` is taken over, so the save below still sends the
  // earlier choice.
  expect([host.headFieldVisible, vi.mocked(alertBox).mock.lastCall]).toEqual([true, ['没有权限']])

  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true })
  await host.saveHeadHiddenItems()
  expect(callOperation).toHaveBeenCalledWith('sysrun_saveheadhiddenfield', {
    formid: 'f',
    data: '["memo","name"]',
  })
  const shown = Object.fromEntries(host.inputControls.map(({ field, options }) => [field, options?.visible]))
  // The name is stored as hidden but not applied, since required fields are left out: its
  // `visible` stays unset.
  expect([host.headFieldVisible, shown]).toMatchObject([false, { memo: false, zip: true, name: undefined }])
})
