import { isRefused, type OpReply } from '@common/reply'
import type { DataSetEntry, FormDataReply } from '@common/wire/form'
import { alertBox } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { ServerType } from '@/lib/server'
import type { FormHost, Host } from '../host'
import { LoadStop } from './stop'
import { readStored } from './stored'

const gridKeys = ({ gridControls }: FormHost) => gridControls.map(({ key }) => key)

/** What the server knows of the form beside its design: data sets, rights, layouts, styles and decimals. */
export function askFormData(host: FormHost): Promise<FormDataReply> {
  const { formid } = host
  return callOperation('sysrun_formdata', { gkeys: gridKeys(host).join(','), formid, srvtype: ServerType() })
}

export function takeFormData(host: FormHost, reply: FormDataReply): void {
  if (isRefused(reply)) {
    void alertBox(reply.msg || '操作失败')
    // The placeholder stays.
    throw new LoadStop()
  }
  host.savesonce = reply.savesonce === true
  if (reply.lostfields) host.lostfields = reply.lostfields
  takeDataSets(host, reply, gridKeys(host))
  if (reply.result3) host.formcss1 = String(reply.result3)
  host.btnauthdata = readStored('按钮权限', reply.result1, host.btnauthdata)
}

/** What all hosts are told. Of the grids that were asked for, those without a layout are known to have none. */
export function takeDataSets(host: Host, reply: OpReply, grids: readonly unknown[] = []): void {
  host.precisionData = readStored('小数位', reply.result4, [])
  host.dsconfig = readStored<DataSetEntry[]>('数据集', reply.result, [])
  const layouts = readStored<Record<string, unknown>>('列布局', reply.result2, {})
  for (const key of grids) host.griddefconfig[`key_${key}`] = ''
  for (const [key, layout] of Object.entries(layouts)) host.griddefconfig['key_' + key] = layout
}

/** The fields that the user has hidden; a refusal counts as none, and without an answer nothing comes. */
export async function askHiddenFields({
  formid,
}: Pick<FormHost, 'formid'>): Promise<Record<string, boolean> | undefined> {
  try {
    const reply = accepted(await callOperation('sysrun_getheadhiddenfield', { formid, gridname: '' }))
    return readStored('隐藏字段', reply.result, {})
  } catch (error) {
    console.error(error)
    return error instanceof TransportError ? undefined : {}
  }
}
