import { computed, watch } from 'vue'
import { rowControls, walkControls, type ControlDescriptor, type GridColumn } from '@common/design'
import type { ApprovalPart } from '../approval'
import type { FormHost } from '../host'
import { followParts, headInputsOf, withParts } from '../parts'
import { showDemanded } from '../rules'
import { stepRules } from './step-rules'

type Hideable = Pick<GridColumn, 'visible' | 'withheld'>

/** The field of the record that a picture shows. It is no input, and with a data set it shows the rows of that. */
const pictureField = ({ type, options = {} }: ControlDescriptor): unknown =>
  type === 'image' && !options.bremote ? options.field : undefined

/** The user's own approval task on the record, and what its flow node lets the user see and edit. */
export const approvalTask = (host: FormHost) => {
  /** What the last task hid from its approver. */
  let hidden: { part: Hideable; wasShown: boolean }[] = []
  const hide = (part: Hideable) => {
    if (part.visible === false && part.withheld) return
    hidden.push({ part, wasShown: part.visible !== false })
    Object.assign(part, { visible: false, withheld: true })
  }

  /** The inputs with what the step says of their fields: those of the head, or of the rows that they stand in. */
  function inputRules() {
    const inHead = stepRules(host, undefined)
    return [
      ...headInputsOf(host).map((control) => [control, inHead] as const),
      ...host.lineInputs.map(({ control, body }) => [control, stepRules(host, body)] as const),
    ]
  }

  /** The same for pictures. */
  function pictureRules() {
    return withParts(host).flatMap(({ controls }) => {
      const all = [...walkControls(controls.list)]
      const bodies = rowControls(all)
      return all
        .filter(pictureField)
        .map((picture) => [picture, stepRules(host, bodies.get(picture))] as const)
    })
  }

  function showAgain(): void {
    for (const { part, wasShown } of hidden) {
      part.withheld = false
      if (wasShown) part.visible = true
    }
    hidden = []
  }
  // What a step opens and hides holds for its own record.
  watch(
    [() => host.record, () => host.isapproving] as const,
    ([record, isApproving], [before]) => {
      if (record !== before && host.approveediting) host.setapproveHeadEditable(false)
      showAgain()
      if (isApproving) host.setApproveFieldVisible()
    },
    { flush: 'sync' },
  )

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
    approveediting: false,
    signdata_approve: '',

    sysapproveshow: computed(() =>
      [...walkControls(host.controls.list)].every(({ type }) => type !== 'flowaprrove'),
    ),
    isapproving: computed(
      () =>
        isOnTask() &&
        ['提交', '审批中'].includes(String(host.data.cstate)) &&
        Boolean(host.nodeid) &&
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
      const { verytype = '', node = '', detailid = '', spkeyid = '', bcheckjoin = '0' } = info ?? {}
      // Nobody has signed the next task by signing this one.
      if (detailid !== host.taskid) host.signdata_approve = ''
      Object.assign(host.formpara, { type: verytype, node, detailid })
      host.approvevoucherid = spkeyid
      Object.assign(host.record, { approvetype: verytype, nodeid: node, taskid: detailid })
      host.approveset.bcheckjoin = bcheckjoin
    },

    setApproveFieldVisible() {
      showDemanded(host, stepRules(host, undefined).require ?? [])
      for (const [control, { hiddenfield }] of inputRules()) {
        if (hiddenfield?.includes(control.field ?? '')) hide((control.options ??= {}))
      }
      for (const [picture, { hiddenfield }] of pictureRules()) {
        if (hiddenfield?.includes(String(pictureField(picture)))) hide((picture.options ??= {}))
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
        const isOpen = editable && rules.editable?.includes(control.field ?? '')
        if (isOpen || control.approveeditable) control.approveeditable = isOpen
      }
      // What the step requires is marked while the approver is at work on it.
      if (!editable) host.setRules(true)
    },
  } satisfies ApprovalPart
}
