import { nextTick } from 'vue'
import { isOn } from '@common/design'
import type { RecordData } from '@common/wire/record'
import { withBusy } from '@/lib/busy'
import { alertBox, confirm, toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { doOnce } from './acts'
import { changeState, shownContent } from './approval/change-state'
import { gridOf } from './bodies'
import { busyOrAlert } from './busy-or-alert'
import { runCallback } from './callbacks'
import { isCursorIn, moveCursor } from './cursor'
import { confirmLeaving, isEditing, leaveFor } from './edits'
import type { FormFeature } from './host'
import { recordLimitValues } from './limit-values'
import { inputsOnPage } from './on-page'
import { displayColumns } from './record/ask'
import { beginRows } from './record/changes'
import { fieldsNotOffered, fieldsOfEntry, firstToFill, startRows } from './record/defaults'
import { readRecord } from './record/read'
import { tellKeptFiles } from './record/uploads'
import { awaitedFields } from './references'
import { confirmLoss } from './unanswered'

/** What the standard buttons do. */
export interface Commands {
  /** False when the record on the page stays, or another one has come since. */
  addVoucher(buttonName?: string, rowCount?: number): Promise<boolean>
  /** Waits for the record that is on its way. */
  editVoucher(buttonName?: string): Promise<void> | undefined
  giveUp(): Promise<void>
  deleteVoucher(buttonName?: string, onDeleted?: () => void): Promise<void>
  deleteVoucherData(voucherType: string, key: string, onDeleted?: () => void): Promise<void>
  copyVoucher(key: string, onCopied?: () => void): Promise<void>
  toVoucher(direction: string): Promise<void>
}

export const commands: FormFeature<Commands> = (host) => {
  /** A copy replaces the new record that it begins with, so nobody may type into that. */
  let isCopying = false

  /** Puts the cursor where the user goes on in a new record: in none of the fields that are filled in a moment. */
  function startTyping(awaited: readonly string[] = []): void {
    const inputs = inputsOnPage(host).filter(({ field = '' }) => !awaited.includes(field))
    moveCursor(host, firstToFill(inputs, host.data))
  }

  async function startBody(body: string, count: number): Promise<void> {
    const grid = gridOf(host, body)
    if (!grid) return
    const handle = () => host.tbrefs[grid.name]
    const rows = await host.addRow(grid.name, count, 0, (added) =>
      beginRows(added, (newRows) => handle()?.afteraddrow1?.(newRows, handle())),
    )
    // On phones a pivoted grid takes its rows without asking for their references.
    if (rows?.length && isOn(grid.bpivot) && host.ismobile) {
      await host.setReferFieldValues(false, null, grid.name, rows)
    }
  }

  return {
    async addVoucher(buttonName, rowCount) {
      const { voucherno, bodys } = host.voucherinfo
      if (!voucherno) {
        void alertBox('当前窗口不存在数据模型')
        return false
      }
      if (host.hasEntries() && !(await confirmLeaving(host))) return false
      const count = rowCount ?? startRows(host.buttonControls, buttonName || host.currentbtnname)
      // On a page that begins with a new record somebody may be at a field already.
      const isFirst = host.vostate === 'browse' && !host.data.keyid

      // All at once and before any answer is waited for: the user may type and save from here on.
      host.beginEdit('add')
      const { record } = host
      if (buttonName) host.setButtonName(buttonName)
      host.setButtonStatus()
      void nextTick(() => (isFirst && isCursorIn(host)) || startTyping(awaitedFields(host)))

      const complete = () =>
        Promise.all([host.setReferFieldValues(true), host.bodyDefaultsLoaded, host.whenReady()])
      await (isCopying ? withBusy('努力加载中...', complete) : complete())
      if (host.record !== record) return false
      for (const body of bodys) void startBody(body, count)
      return true
    },

    editVoucher(buttonName) {
      const { coming } = host
      if (coming?.key && (host.outdated || coming.key !== host.data.keyid)) {
        const edit = () => (host.data.keyid === coming.key ? host.editVoucher(buttonName) : undefined)
        return coming.shown.then(edit, () => undefined)
      }
      if (host.outdated)
        return host.loadVoucherData(
          host.data.keyid,
          () => void (host.outdated || host.editVoucher(buttonName)),
        )
      host.beginEdit('edit')
      if (buttonName) host.setButtonName(buttonName)
      host.setButtonStatus()
    },

    async giveUp() {
      host.setButtonName('button_giveup')
      if (!(await confirmLoss(host, '确定要放弃当前操作吗', '放弃'))) return toast.hint('操作已取消')
      const { fileedits } = host
      if (!(await leaveFor(host, host.oldkeyid))) return
      host.setRules(true)
      tellKeptFiles(host, fileedits)
    },

    async deleteVoucher(buttonName, onDeleted) {
      const { keyid } = host.data
      if (isEditing(host)) return toast.warning('编辑状态,不能删除')
      if (!keyid) return toast.warning('空白单据,不支持删除')
      if (!(await confirm('确定要删除当前单据吗', '删除'))) return toast.hint('操作已取消')
      const finish = () => {
        if (onDeleted) runCallback('删除后回调函数错误:', onDeleted)
        toast.done('删除完毕')
      }
      await host.deleteVoucherData(host.voucherinfo.voucherno, keyid, () => {
        // Only hands are kept away meanwhile: a scanner may have begun the next record.
        if (host.data.keyid !== keyid) return finish()
        if (buttonName) host.setButtonName(buttonName)
        host.setRules(true)
        void leaveFor(host, '', finish)
      })
    },

    async deleteVoucherData(vo, key, onDeleted) {
      // Lists delete what the page doesn't show.
      const isShown = key === host.data.keyid
      const act = {
        name: '删除',
        send: () => callOperation('sysrun_deletevo', { vo, key, ...(isShown && shownContent(host)) }),
        done: () => onDeleted?.(),
      }
      if (isShown) return changeState(host, '努力处理中...', act)
      await doOnce('努力处理中...', host, key, act, busyOrAlert)
    },

    async copyVoucher(key, onCopied) {
      if (!key) return void alertBox('拷贝单据id不能为空')
      isCopying = true
      if (!(await host.addVoucher('button_add').finally(() => (isCopying = false)))) return
      const { record } = host
      const reply = await busyOrAlert('努力加载中...', () =>
        callOperation('sysrun_copyvouher', {
          vo: host.voucherinfo.voucherno,
          key,
          bodyf: displayColumns(host),
        }),
      )
      if (!reply || host.record !== record) return
      const data = reply.result?.data
      if (data?.head) {
        const copied = readRecord(host, [], allChanged(data))
        for (const field of fieldsOfEntry(host)) delete copied[field]
        // A default in its place would pass for what the record had.
        for (const field of fieldsNotOffered(host, copied)) copied[field] = ''
        Object.assign(host.data, copied)
      }
      if (reply.notice) toast.note(reply.notice, 6000)
      void nextTick(() => startTyping())
      onCopied?.()
    },

    async toVoucher(direction) {
      const asks = isEditing(host) || host.hasEntries()
      if (asks && !(await confirmLeaving(host))) return
      const request = { formid: host.formid, key: host.data.keyid, direction, ...recordLimitValues(host) }
      const ask = () => callOperation('sysrun_tovouher', request)
      const reply = await (asks
        ? busyOrAlert('努力加载中', ask)
        : withBusy('努力加载中', async () => accepted(await ask())))
      const next = String(reply?.result ?? '')
      // What a scanner has begun meanwhile is nothing that its user has let go.
      if (reply) await (asks ? leaveFor(host, next) : host.loadVoucherData(next))
    },
  }
}

/** Every row of a copy counts as changed, so that the next save sends them all. */
function allChanged({ head, ...bodies }: RecordData): RecordData {
  const rows = Object.entries(bodies).map(([body, list = []]) => [
    body,
    list.map((row) => ({ ...row, sys_zolvaflag: '1' })),
  ])
  return { ...(Object.fromEntries(rows) as RecordData), head }
}
