// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { approvalTask } from './approval/task'
import { createHost } from './create-host'
import { edits } from './edits'
import type { FormHost } from './host'
import { rules } from './rules'
import { fakeHost } from './testing'

/** A trip whose number, size and guide stand in a part, which has its controls when it is shown. */
function tripWithPart(members: Partial<FormHost> = {}) {
  const host = fakeHost([edits, rules, approvalTask], {
    voucherinfo: { voucherno: 'trip', bodys: [], autocode: false, keyfield: 'cno' },
    headitems: {},
    transLateValue: (value) => value,
    approvehead: {},
    apporvebodys: [],
    ...members,
  })
  // With no features of its own, the part gets its locks and rules only from the form around it.
  const part = createHost({ form: host, features: [] })
  const [cno, size, guide] = ['cno', 'size', 'guide'].map((field) => ({ type: 'text', field, title: field }))
  async function show() {
    // followParts waits for a part whose list is no longer empty; its watcher has run once the
    // next tick is over.
    part.controls = { form: {}, list: [cno, { ...size, options: { required: 1 } }, guide] as never }
    await nextTick()
  }
  const control = (field: string) => part.headInputs.find((input) => input.field === field)
  return { host, part, show, control }
}

test.each(['before', 'after'])(
  'the inputs of a part are the form’s when it comes %s the edit',
  async (when) => {
    const { host, part, show, control } = tripWithPart()
    if (when === 'before') await show()
    host.data.keyid = 'trip-1'
    host.beginEdit('edit')
    if (when === 'after') await show()
    // cno is the keyfield, which an edit of a stored record must not change.
    expect(control('cno')?.options).toMatchObject({ locked: true })
    // Of the three inputs only size has the required option, so its title alone stands in the
    // message.
    expect([host.checkValidate(), host.formError]).toEqual([false, ['[size] 不能为空']])
    // Nobody can fill what has gone with its part.
    part.scope.stop()
    // The ended scope took the part out of partsOn, so its blank size no longer counts.
    expect(host.checkValidate()).toBe(true)
  },
)

test.each(['before', 'after'])('the step of an approver holds for a part that comes %s it', async (when) => {
  const approvehead = { hiddenfield: ['guide'], editable: ['cno'], require: ['cno'] }
  const { host, show, control } = tripWithPart({ approvehead })
  Object.assign(host.data, { keyid: 'trip-1', cstate: '审批中' })
  if (when === 'before') await show()
  host.setApproveInfo({ verytype: 'sp', node: 'n1', detailid: '1', spkeyid: 'trip-1', bcheckjoin: '0' })
  host.setApproveFieldVisible()
  host.beginEdit('edit')
  // By now the step and the edit have begun, so a late part must still be given what both have
  // set.
  if (when === 'after') await show()
  expect(control('guide')?.options).toMatchObject({ visible: false })
  expect(control('cno')).toMatchObject({ approveeditable: true })
  // The design requires size, yet under approval the rules hold only what the step itself
  // requires.
  expect(Object.keys(host.rules)).toEqual(['cno'])
})
