import { computed } from 'vue'
import { walkControls } from '@common/design'
import type { ApprovalState } from '../approval'
import type { FormFeature } from '../host'
import { followParts, headInputsOf, withParts } from '../parts'
import { stepRules } from './step-rules'

type Members =
  | 'approvevoucherid'
  | 'approvetype'
  | 'nodeid'
  | 'taskid'
  | 'approveset'
  | 'approveediting'
  | 'signdata_approve'
  | 'sysapproveshow'
  | 'isapproving'
  | 'approveedit'
  | 'setApproveInfo'
  | 'setApproveFieldVisible'
  | 'setapproveHeadEditable'

/** The user's own approval task on the record, and what its flow node lets the user see and edit. */
export const approvalTask: FormFeature<Pick<ApprovalState, Members>> = (host) => {
  /** What the last task hid from its approver. */
  let hidden: { visible?: unknown }[] = []
  const hide = (part: { visible?: unknown }) => {
    if (part.visible === false) return
    hidden.push(part)
    part.visible = false
  }

  /** The inputs with what the step says of their fields: those of the head, or of the rows that they stand in. */
  function inputRules() {
    const inHead = stepRules(host, undefined)
    return [
      ...headInputsOf(host).map((control) => [control, inHead] as const),
      ...host.lineInputs.map(({ control, body }) => [control, stepRules(host, body)] as const),
    ]
  }

  followParts(host, () => {
    if (!host.isapproving) return
    host.setApproveFieldVisible()
    if (host.approveediting) host.setapproveHeadEditable(true)
  })

  const isOnTask = () => {
    const { keyid } = host.data
    return Boolean(keyid) && String(keyid) === String(host.approvevoucherid)
  }

  return {
    approvevoucherid: '',
    approvetype: '',
    nodeid: '',
    taskid: '',
    approveset: {},
    approveediting: false,
    signdata_approve: '',

    sysapproveshow: computed(() =>
      [...walkControls(host.controls.list)].every(({ type }) => type !== 'flowaprrove'),
    ),
    isapproving: computed(
      () =>
        isOnTask() &&
        ['提交', '审批中'].includes(String(host.data.cstate)) &&
        Boolean(host.formpara.node) &&
        String(host.approvetype) !== '0',
    ),
    approveedit: computed(
      () =>
        isOnTask() &&
        Boolean(host.approvetype) &&
        [host.approvehead, ...host.apporvebodys].some(
          ({ hiddenfield, editable, require }) => hiddenfield?.length || editable?.length || require?.length,
        ),
    ),

    setApproveInfo(info) {
      for (const part of hidden) part.visible = true
      hidden = []
      const { verytype = '', node = '', detailid = '', spkeyid = '', bcheckjoin = '0' } = info ?? {}
      // Nobody has signed the next task by signing this one.
      if (detailid !== host.taskid) host.signdata_approve = ''
      Object.assign(host.formpara, { type: verytype, node, detailid })
      host.approvevoucherid = spkeyid
      host.approvetype = verytype
      host.nodeid = node
      host.taskid = detailid
      host.approveset.bcheckjoin = bcheckjoin
    },

    setApproveFieldVisible() {
      for (const [control, { hiddenfield }] of inputRules()) {
        if (hiddenfield?.includes(control.field ?? '')) hide((control.options ??= {}))
      }
      for (const grid of withParts(host).flatMap(({ gridControls }) => gridControls)) {
        const { editable = [], hiddenfield } = stepRules(host, grid.datasource)
        grid.approveeditablecols = editable
        for (const column of grid.cols) {
          if (hiddenfield?.includes(column.field ?? '')) hide(column)
        }
      }
    },

    setapproveHeadEditable(editable) {
      host.approveediting = editable
      for (const [control, rules] of inputRules()) {
        if (rules.editable?.includes(control.field ?? '')) control.approveeditable = editable
      }
      // What the step requires is marked while the approver is at work on it.
      if (!editable) host.setRules(true)
    },
  }
}
