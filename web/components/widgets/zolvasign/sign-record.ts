import { toRaw } from 'vue'
import { toast } from '@/lib/messages'
import { asksServer } from '@/lib/request/tracking'
import type { FormHost, Host, Row } from '@/components/host'
import { isClosedToApprover } from '@/components/host/approval/step-rules'
import { answersTo } from '@/components/host/button-states'
import { isEditing } from '@/components/host/edits'
import { isForm } from '@/components/host/record-key'

/**
 * Runs the script that decides where a signature goes. Nobody stores what it writes into a record that isn't being
 * edited: the record goes into editing with it, or the user reads that it can't.
 */
export async function signRecord(host: Host | null, script: () => unknown): Promise<void> {
  if (!host || !isForm(host)) return void (await script())
  const { record } = host
  const before = { ...toRaw(host.data) }
  if (isEditing(host)) {
    await script()
    const fields = host.record === record ? Object.keys(changesIn(host, before)) : []
    if (!areClosed(host, fields)) return
    // The server would refuse all that the approver has changed.
    Object.assign(host.data, valuesOf(before, fields))
    return toast.warning(closed, 8000)
  }
  const mayBeStored = await asksServer(script)
  const isSameRecord = host.record === record && !isEditing(host)
  const written = isSameRecord ? changesIn(host, before) : {}
  const fields = Object.keys(written)
  if (!fields.length) return

  Object.assign(host.data, valuesOf(before, fields))
  // Without an answer it counts as not stored: a second time does no harm.
  if (mayBeStored || host.outdated) await host.loadVoucherData(host.data.keyid).catch(() => undefined)
  if (fields.every((field) => toRaw(host.data)[field] === written[field])) return
  if (areClosed(host, fields)) return toast.warning(closed, 8000)
  if (!mayEdit(host)) return toast.warning('单据当前不能修改，签名没有保存', 8000)
  void host.editVoucher('button_edit')
  Object.assign(host.data, written)
}

function changesIn({ data, headitems }: FormHost, before: Row): Row {
  const record = toRaw(data)
  const fields = Object.keys(headitems).filter((field) => record[field] !== before[field])
  return Object.fromEntries(fields.map((field) => [field, record[field]]))
}

const valuesOf = (record: Row, fields: readonly string[]): Row =>
  Object.fromEntries(fields.map((field) => [field, record[field]]))

const mayEdit = (host: FormHost): boolean =>
  Boolean(host.data.keyid) &&
  !host.buttonControls.some((button) => button.disabled && answersTo(button, 'button_edit'))

const closed = '这一步审批不能填写签名，签名没有保存'

/** What the script writes beside an open field, such as the date, is stored with it. */
const areClosed = (host: FormHost, fields: readonly string[]): boolean =>
  fields.length > 0 && fields.every((field) => isClosedToApprover(host, field))
