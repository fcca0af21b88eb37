import { nextTick } from 'vue'
import { isOn } from '@common/design'
import type { OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { alertBox, confirm, error as warn, suc } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { getLang } from '@/lib/translation'
import { gridOf, keepsRows, recordDocuments } from './bodies'
import { busyOrAlert } from './busy-or-alert'
import { runCallback } from './callbacks'
import type { FormFeature } from './host'
import { recordLimitValues } from './limit-values'
import { firstToFill, moveCursor, newHead, startRows } from './record/defaults'
import { readRecord, type RecordData } from './record/read'

/** What the standard buttons do. */
export interface Commands {
  addVoucher(buttonName?: string, rowCount?: number): Promise<void>
  editVoucher(buttonName?: string): void
  giveUp(): Promise<void>
  deleteVoucher(buttonName?: string, onDeleted?: () => void): Promise<void>
  deleteVoucherData(voucherType: string, key: string, onDeleted?: () => void): Promise<void>
  copyVoucher(key: string, onCopied?: () => void): Promise<void>
  toVoucher(direction: string): Promise<void>
}

export const commands: FormFeature<Commands> = (host) => {
  let added = 0

  const isEditing = () => !host.formlock || host.vostate !== 'browse'

  function lockCode(locked: boolean): void {
    for (const control of host.inputControls) {
      if (control.field === 'ccode') control.options = { ...control.options, locked }
    }
  }

  /** Shows a stored record in place of the one being edited. When it can't be loaded, editing goes on. */
  async function leaveFor(key: string): Promise<boolean> {
    const { formlock } = host
    host.formlock = true
    await host.loadVoucherData(key)
    if (host.vostate === 'browse') return true
    host.formlock = formlock
    return false
  }

  /** Puts the cursor where the user goes on in a new record. */
  const startTyping = () => moveCursor(host.inputControls, firstToFill(host.inputControls, host.data))

  async function startBody(body: string, count: number): Promise<void> {
    const grid = gridOf(host, body)
    if (!grid) return
    const handle = () => host.tbrefs[grid.name]
    const rows = await host.addRow(grid.name, count, 0, (newRows) =>
      handle()?.afteraddrow1?.(newRows, handle()),
    )
    // On phones a pivoted grid takes its rows without asking for their references.
    if (rows?.length && isOn(grid.bpivot) && host.ismobile) {
      await host.setReferFieldValues(false, null, grid.name, rows)
    }
  }

  return {
    async addVoucher(buttonName, rowCount) {
      const { voucherno, bodys, autocode } = host.voucherinfo
      if (!voucherno) return void alertBox(getLang('当前窗口不存在数据模型'))
      const mine = ++added
      host.setRules()
      host.clearValidate()
      const count = rowCount ?? startRows(host.buttonControls, buttonName || host.currentbtnname)

      // All at once and before any answer is waited for: the user may type and save from here on.
      host.oldkeyid = host.data.keyid
      host.mytmpkeyid = ''
      host.editkey = ''
      host.bodydeldata = {}
      host.outdated = false
      host.haveflow = false
      host.vostate = 'add'
      host.formlock = false
      lockCode(autocode)
      Object.assign(host.data, newHead(host), Object.fromEntries(bodys.map((body) => [body, []])), {
        keyid: '',
        vofileid: '',
        zolva_timstamp: undefined,
      })
      for (const body of bodys) {
        const grid = gridOf(host, body)
        if (grid && keepsRows(host, grid)) host.tbrefs[grid.name]?.pivotData.splice(0)
      }
      for (const control of recordDocuments(host)) {
        control.newDocument()
        control.setEditable(true)
      }
      if (buttonName) host.setButtonName(buttonName)
      void host.getApproveData()
      host.setButtonStatus()

      await Promise.all([host.setReferFieldValues(true), host.bodyDefaultsLoaded, host.whenReady()])
      if (mine !== added || host.vostate !== 'add') return
      for (const body of bodys) void startBody(body, count)
      void nextTick(startTyping)
    },

    editVoucher(buttonName) {
      if (host.outdated) {
        void host.loadVoucherData(host.data.keyid, () => host.outdated || host.editVoucher(buttonName))
        return
      }
      host.oldkeyid = host.data.keyid
      host.setRules()
      if (host.isapproving) host.setapproveHeadEditable(true)
      else host.formlock = false
      host.vostate = 'edit'
      if (buttonName) host.setButtonName(buttonName)
      host.setButtonStatus()
      for (const control of recordDocuments(host)) control.setEditable(true)
      lockCode(true)
    },

    async giveUp() {
      host.setButtonName('button_giveup')
      if (!(await confirm('确定要放弃当前操作吗'))) return suc('操作已取消')
      if (await leaveFor(host.oldkeyid)) host.setRules(true)
    },

    async deleteVoucher(buttonName, onDeleted) {
      const { keyid } = host.data
      if (isEditing()) return warn('编辑状态,不能删除')
      if (!keyid) return warn('空白单据,不支持删除')
      if (!(await confirm('确定要删除当前单据吗'))) return suc('操作已取消')
      await host.deleteVoucherData(host.voucherinfo.voucherno, keyid, () => {
        if (buttonName) host.setButtonName(buttonName)
        host.setRules(true)
        void host.loadVoucherData('', () => {
          if (onDeleted) runCallback('删除后回调函数错误:', onDeleted)
          suc('删除完毕')
        })
      })
    },

    async deleteVoucherData(vo, key, onDeleted) {
      const reply = await busyOrAlert('努力处理中...', () => callOperation('sysrun_deletevo', { vo, key }))
      if (reply) onDeleted?.()
    },

    async copyVoucher(key, onCopied) {
      if (!key) return void alertBox(getLang('拷贝单据id不能为空'))
      await host.addVoucher('button_add')
      if (host.vostate !== 'add') return
      const mine = added
      const reply = await busyOrAlert('努力加载中...', () =>
        callOperation<OpReply<{ data?: RecordData }>>('sysrun_copyvouher', {
          vo: host.voucherinfo.voucherno,
          key,
        }),
      )
      if (!reply || mine !== added || host.vostate !== 'add') return
      const data = reply.result?.data
      if (data?.head) Object.assign(host.data, readRecord(host.headitems, [], allChanged(data)))
      // The mask took the cursor from an empty field, which then complained.
      host.clearValidate()
      void nextTick(startTyping)
      onCopied?.()
    },

    async toVoucher(direction) {
      const asks = isEditing()
      if (asks && !(await confirm('当前数据未保存,确认要离开吗'))) return
      const request = { formid: host.formid, key: host.data.keyid, direction, ...recordLimitValues(host) }
      const ask = () => callOperation<OpReply<string>>('sysrun_tovouher', request)
      const reply = await (asks
        ? busyOrAlert('努力加载中', ask)
        : withBusy('努力加载中', async () => accepted(await ask())))
      if (reply) await leaveFor(String(reply.result ?? ''))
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
