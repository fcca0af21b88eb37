import { computed } from 'vue'
import { walkControls } from '@common/design'
import type { ApprovalState } from '../approval'
import type { FormFeature } from '../host'

type Members =
  | 'approvevoucherid'
  | 'approvetype'
  | 'nodeid'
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

  const isOnTask = () => {
    const { keyid } = host.data
    return Boolean(keyid) && String(keyid) === String(host.approvevoucherid)
  }

  return {
    approvevoucherid: '',
    approvetype: '',
    nodeid: '',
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
      if (detailid !== host.formpara.detailid) host.signdata_approve = ''
      Object.assign(host.formpara, { type: verytype, node, detailid })
      host.approvevoucherid = spkeyid
      host.approvetype = verytype
      host.nodeid = node
      host.approveset.bcheckjoin = bcheckjoin
    },

    setApproveFieldVisible() {
      const { hiddenfield = [] } = host.approvehead
      for (const control of host.inputControls) {
        if (hiddenfield.includes(control.field ?? '')) hide((control.options ??= {}))
      }
      for (const grid of host.gridControls) {
        const rule = host.apporvebodys.find(({ bodyname }) => bodyname === grid.datasource)
        grid.approveeditablecols = rule?.editable ?? []
        for (const column of grid.cols) {
          if (rule?.hiddenfield?.includes(column.field ?? '')) hide(column)
        }
      }
    },

    setapproveHeadEditable(editable) {
      host.approveediting = editable
      const fields = host.approvehead.editable ?? []
      for (const control of host.inputControls) {
        if (fields.includes(control.field ?? '')) control.approveeditable = editable
      }
      // What the step requires is marked while the approver is at work on it.
      if (!editable) host.setRules(true)
    },
  }
}
