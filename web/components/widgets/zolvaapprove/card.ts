import { reactive, ref, watch } from 'vue'
import { isOn } from '@common/design'
import { parseRecord } from '@common/record-text'
import { say, typed } from '@common/sentence'
import type { TaskSettings } from '@common/wire/approval'
import { asMarkup } from '@/kit/escape'
import { encode } from '@/lib/encoding'
import { taskText } from '@/lib/actions/flow'
import { confirm, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { textOf } from '@/lib/format/text'
import { getLang, listed } from '@/lib/translation'
import type { Host } from '@/components/host'
import type { ApprovalRecord } from '@/components/host/approval'
import { decided, sentOpinion } from '@/components/host/approval/batch'
import { changeState, shownContent } from '@/components/host/approval/change-state'
import { leadToGap, unaskedFields } from '@/components/host/approval/gaps'
import { uploadOf } from '@/components/host/bodies'
import { runCallback } from '@/components/host/callbacks'
import { uploadFaults } from '@/components/host/record/uploads'
import { createPersonPicker, type Person, type PersonPickerState } from '@/components/widgets/zolvapersonsel'
import { closeCard, type Undecided } from './close'
import { attachmentClass } from './controls'
import {
  decisionNames,
  memoFor,
  offeredDecisions,
  returnNodes,
  type Decision,
  type ReturnNode,
} from './decisions'

/** What the user does with an approval task. */
export interface ApprovalCard {
  approvetype: Decision
  approvememo: string
  /** The node to return to, and which of its steps. */
  backnodeid: string
  backgrade: string
  /** Who reads the decision too, and what they are told. */
  personsel: Person[]
  redirectmemo: string
  copyPicker: PersonPickerState

  /** What the persons picked next are for: to sign as well, or in the user's place. */
  optype: 'add' | 'redirect' | ''
  op_cktype: 'next' | 'pre' | 'cur'
  op_verytype: 'all' | 'one' | 'onebyone'
  ck_memo: string
  personPicker: PersonPickerState

  flowvisible: boolean
  redirectvisible: boolean
  personVisible: boolean

  readonly decisions: readonly Decision[]
  readonly myverydata: ReturnNode[]
  /** The task is there to be worked on: it can't be handed to others. */
  readonly isWorkTask: boolean
  /** Something was signed, and would not be here again when the user comes back to the task. */
  readonly isUnsent: boolean

  statechange(decision: Decision): void
  spClick(): Promise<void>
  dospClick(): Promise<void>
  doSelNode(node: Pick<ReturnNode, 'nodeid' | 'cgrade'>): Promise<void>
  doSP(): Promise<void>
  doRedirect(): void
  saveRedirect(): void
  removePer(person: Person): Promise<void>
  subClick(kind: 'add' | 'redirect'): void
  saveOpertion(): Promise<void>
  holdUp(): Promise<void>
  closeWindow(reason?: Undecided): Promise<void>
}

/** What stays for the user's next look at the task. */
type Begun = Pick<ApprovalCard, 'approvetype' | 'approvememo' | 'personsel' | 'redirectmemo'>

export interface CardProps {
  approveset?: TaskSettings
  verydata?: readonly ApprovalRecord[]
  /** Shown in a designer. */
  bdev?: boolean
}

const handOvers = {
  add: { name: '加签', operation: 'sysrun_saveflowcheck', busy: '加签中...', told: '加签成功' },
  redirect: { name: '转审', operation: 'sysrun_saveflowredirect', busy: '转发中...', told: '转发成功' },
} as const

export function createApprovalCard(
  host: Host,
  given: Readonly<CardProps>,
  onClose: () => void,
): ApprovalCard {
  /** With the opinions that it suggests in the user's language. */
  function settings(): TaskSettings {
    const { passmemo, rejectmemo, backmemo } = given.approveset ?? {}
    const memos = Object.entries({ passmemo, rejectmemo, backmemo }).filter(([, memo]) => memo)
    return {
      ...given.approveset,
      ...Object.fromEntries(memos.map(([name, memo]) => [name, getLang(textOf(memo))])),
    }
  }
  const version = () => String(host.data.cversion ?? '')
  const { nodeid } = host
  const { keyid } = host.data
  let memoKey = `${version()}&${nodeid}`
  const decisionKey = () => `${memoKey}&decision`
  const copiesKey = () => `${memoKey}&copies`
  /** The user has done with the task what they wanted, and leaves it. */
  const isDone = ref(false)

  /** What the user had begun to write, with the decision that it was written for, and whom they had chosen to tell. */
  function begun(): Begun {
    const stored = given.bdev ? '' : store.get(memoKey)
    const approvememo = firstMemo(settings(), stored)
    const decision = store.get(decisionKey()) as Decision
    const isOwn = approvememo === stored && approvememo !== (settings().passmemo ?? '')
    const isOffered = offeredDecisions(settings(), String(host.approvetype)).includes(decision)
    const copies = (!given.bdev && store.get(copiesKey())) || '{}'
    return {
      approvememo,
      approvetype: isOwn && isOffered ? decision : '1',
      personsel: [],
      redirectmemo: '',
      ...parseRecord<Partial<Begun>>(copies),
    }
  }

  function keep({ approvememo, approvetype, personsel, redirectmemo }: Partial<Begun> = {}): void {
    store.set(memoKey, approvememo)
    store.set(decisionKey(), approvetype)
    store.set(copiesKey(), personsel?.length ? { personsel, redirectmemo } : '')
  }

  const task = () => ({ version: version(), nodeid: host.nodeid ?? '', vo: host.voucherinfo.voucherno })

  /** A colleague, or the submitter, may have chosen another one than this page shows. */
  const isUrgencyChosen = () => host.data.zolva_approve_urgent !== host.headbefore.zolva_approve_urgent

  function sendDecision(): Promise<unknown> {
    const { approvetype: ispass, approvememo: memo, backnodeid, backgrade, personsel, redirectmemo } = card
    const { version: cversion, nodeid: cnodeid, vo: cvoucherno } = task()
    const signature = host.signdata_approve && encode(host.signdata_approve)
    const info = taskText({ cvoucherno, cvoucherid: host.data.keyid, cnodeid, cversion }, signature)
    const decision = {
      info,
      ispass,
      memo: sentOpinion(memo),
      // Its node may have asked the user again since.
      task: host.taskid ?? '',
      notify: personsel.map(({ copercode }) => copercode).join(','),
      notifymemo: redirectmemo,
      ...shownContent(host),
    }
    if (ispass === '2')
      return callOperation('sysrun_backveryvoucher', { ...decision, version: `${cversion}^sp` })
    return callOperation('sysrun_flowvery', {
      ...decision,
      msgflag: host.formpara.urlquery?.msgflag ?? '',
      ...(isUrgencyChosen() && { urgent: host.data.zolva_approve_urgent }),
      version: cversion,
      verytype: 'sp',
      backnodeid,
      ...(ispass === '1' && { unasked: unaskedFields(host).join(',') }),
      ...(ispass === '3' && { backgrade }),
    })
  }

  let isWaiting = false
  /** Waits for what is still on its way to the decision. A second press meanwhile is none. */
  async function isWhole(): Promise<boolean> {
    if (isWaiting || !isSaved()) return false
    isWaiting = true
    const wholeness = await host.pending.settled().finally(() => (isWaiting = false))
    return wholeness === 'whole' && isSaved(true)
  }

  /** Once the task has gone, nothing that was typed into the record or attached to the decision could be saved any more. */
  function isSaved(hasWaited = false): boolean {
    const { sending = [] } = uploadOf(host, attachmentClass) ?? {}
    const unsent = sending.filter(({ fault }) => fault || hasWaited)
    const [fault] = host.vostate === 'browse' ? uploadFaults(unsent) : ['请先保存数据']
    if (fault) toast.warning(asMarkup(fault))
    return !fault
  }

  const card: ApprovalCard = reactive<ApprovalCard>({
    ...begun(),
    backnodeid: '',
    backgrade: '',
    copyPicker: createPersonPicker(),
    optype: '',
    op_cktype: 'next',
    op_verytype: 'all',
    ck_memo: '',
    personPicker: createPersonPicker(),
    flowvisible: false,
    redirectvisible: false,
    personVisible: false,

    get decisions() {
      return offeredDecisions(settings(), String(host.approvetype))
    },
    get myverydata() {
      return returnNodes(given.verydata ?? [])
    },
    get isWorkTask() {
      return String(host.approvetype) === '2'
    },
    get isUnsent() {
      return !given.bdev && !isDone.value && Boolean(host.signdata_approve)
    },

    statechange(decision) {
      card.approvetype = decision
      card.approvememo = memoFor(settings(), decision, card.approvememo)
    },

    async spClick() {
      if (!isSaved()) return
      if (card.approvetype === '3') card.flowvisible = true
      else await card.dospClick()
    },
    async dospClick() {
      if (await isWhole()) await card.doSP()
    },
    async doSelNode({ nodeid: backnodeid, cgrade: backgrade }) {
      Object.assign(card, { flowvisible: false, backnodeid, backgrade })
      await card.dospClick()
    },

    async doSP() {
      if (card.approvetype === '1' && leadToGap(host)) return
      if (!card.approvememo) return toast.hint('请输入审批意见')
      if (isOn(settings().sign) && !host.signdata_approve) return toast.hint('请进行签名')
      const { approvetype } = card
      await changeState(host, '审批处理中...', {
        name: decisionNames[approvetype],
        choice: card.approvememo,
        send: async () => decided(await sendDecision()),
        async done() {
          keep()
          isDone.value = true
          const { voucherno } = host.voucherinfo
          runCallback('单据审批后代码错误:', () =>
            host.afterApproved?.(voucherno, host.data.keyid, approvetype),
          )
          await card.closeWindow()
        },
      })
    },

    doRedirect() {
      if (!host.data.keyid) return toast.failure('无可转发数据')
      if (host.vostate !== 'browse') return toast.failure('编辑状态，不能转发')
      card.redirectvisible = true
      // Those of other pages and of a choice that was given up are not among the ticks.
      card.copyPicker.multipleSelection = [...card.personsel]
      card.copyPicker.setSelPerson(card.personsel)
    },
    saveRedirect() {
      const persons = card.copyPicker.getSelPerson()
      if (!card.redirectmemo) return toast.warning('请输入转发说明')
      if (!persons.length) return toast.failure('请选择转发人')
      card.personsel = persons
      copyMemo = card.redirectmemo
      card.redirectvisible = false
    },
    async removePer(person) {
      if (!(await confirm('确定要删除吗', '删除'))) return
      card.personsel = card.personsel.filter(({ copercode }) => copercode !== person.copercode)
      card.copyPicker.removePer(person)
    },

    subClick(kind) {
      if (!isSaved()) return
      Object.assign(card, { ck_memo: '', op_cktype: 'next', op_verytype: 'all' })
      card.personPicker.beginAnew()
      card.optype = kind
      card.personVisible = true
    },
    async saveOpertion() {
      const { optype, op_cktype: cktype, op_verytype: verytype, ck_memo: memo } = card
      if (!optype || !(await isWhole())) return
      const persons = card.personPicker.getSelPerson()
      if (!persons.length) return toast.failure('请选择人员')
      const { name, operation, busy, told } = handOvers[optype]
      const percode = persons.map(({ copercode }) => copercode).join(',')
      const request = { ...task(), percode, memo, ...(optype === 'add' && { cktype, verytype }) }
      async function done(): Promise<void> {
        card.personVisible = false
        toast.done(getLang(told, 'handover'))

        const { voucherno } = host.voucherinfo
        if (optype === 'add') {
          void host.getApproveData?.()
          runCallback('审批加签后代码错误:', () => host.afterApprovAdd?.(voucherno, host.data.keyid, cktype))
          if (cktype !== 'pre') return
        } else {
          keep()
          const copied = card.personsel.map(({ copername }) => typed(copername))
          if (copied.length) toast.warning(say`没有抄送给${copied}：抄送随审批意见一起发出`, 6000)
          runCallback('审批转发后代码错误:', () => host.afterRedirect?.(voucherno, host.data.keyid))
        }
        await card.closeWindow('handedOver')
      }
      const choice = listed(persons.map(({ copername }) => copername))
      await changeState(host, getLang(busy, 'handover'), {
        name,
        choice,
        send: () => callOperation(operation, request),
        done,
      })
    },

    async holdUp() {
      const { version, nodeid } = task()
      if (!version || !nodeid) return toast.hint('非审批中单据，不能挂起')
      if (!(await isWhole())) return
      await changeState(host, '挂起中...', {
        name: '挂起',
        send: () => callOperation('sysrun_flowholdup', { version, nodeid }),
        async done() {
          toast.done('挂起成功')
          await card.closeWindow('hold')
        },
      })
    },

    closeWindow(reason) {
      isDone.value = true
      const stay = () => {
        // A task that was put off still waits here.
        if (reason === 'hold') isDone.value = false
        onClose()
      }
      return closeCard(host, stay, reason)
    },
  })

  /** As it was confirmed with the people: what was written and given up is not sent. */
  let copyMemo = card.redirectmemo
  watch(
    () => card.redirectvisible,
    (isOpen) => isOpen || (card.redirectmemo = copyMemo),
    { flush: 'sync' },
  )
  watch(
    () => [card.approvememo, card.approvetype, card.personsel],
    () => keep(card),
    { flush: 'sync' },
  )
  // Taken back and submitted again, the record has another task here, and what was begun goes on there.
  watch(
    version,
    (next) => {
      if (!next || host.data.keyid !== keyid || isDone.value) return
      memoKey = `${next}&${nodeid}`
      keep(card)
    },
    { flush: 'sync' },
  )
  // Those who sign side by side have no order.
  watch(
    () => card.op_cktype === 'cur' && card.op_verytype === 'onebyone',
    (isSenseless) => {
      if (isSenseless) card.op_verytype = 'all'
    },
  )
  return card
}

/** What the user wrote before, unless it is what merely looking at another decision had left. */
function firstMemo({ passmemo = '', rejectmemo, backmemo }: TaskSettings, stored: string): string {
  const isLeftOver = stored !== passmemo && (stored === rejectmemo || stored === backmemo)
  return stored && !isLeftOver ? stored : passmemo
}
