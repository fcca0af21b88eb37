/*
 * Turns what is saved on the server into palette entries and keeps such a list up to date. The two
 * loaders send their call through `rowsOf`, which yields rows or throws, and map each row to a
 * control descriptor. `useLoadedList` takes a loader like these, runs it at once and again
 * whenever a design is stored, and hands out the entries together with the fault and a way to load
 * again.
 */
import { latest } from '@common/latest'
import { isRefused, type OpReply } from '@common/reply'
import { say } from '@common/sentence'
import type { ControlDescriptor } from '@common/design'
import { reactive, shallowRef } from 'vue'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { useLoad } from '@/lib/use-load'
import { onDesignStored } from '../core/tell-lists'

const icon = 'qelu-common-yingyongchengxu-xianxing'

/** The saved portal parts, as controls that show them. */
export async function loadParts(): Promise<ControlDescriptor[]> {
  const rows = await rowsOf(callOperation('sysrun_getportalpart'))
  return rows.map(({ id, ctitle, cpartcode, objindex }) => ({
    type: 'portalpart',
    title: ctitle,
    partcode: cpartcode,
    icon,
    formid: id,
    objkey: objindex,
    params: {},
  }))
}

/** The saved components of the company's own. */
export async function loadComponents(): Promise<ControlDescriptor[]> {
  // These rows bring no part code or key, so the id fills all three fields.
  const rows = await rowsOf(callOperation('sysrun_getusertmplist'))
  return rows.map(({ id, ctitle }) => ({
    type: 'usercomp',
    title: ctitle,
    partcode: id,
    icon,
    formid: id,
    objkey: id,
    params: {},
  }))
}

async function rowsOf<Row>(asked: Promise<OpReply<Row[]>>): Promise<Row[]> {
  const reply = await asked
  // An accepted reply without an array counts as an empty list, not as a failure.
  if (!isRefused(reply)) return Array.isArray(reply.result) ? reply.result : []
  void alertBox(say`自定义组件加载错误:${reply.msg ?? ''}`)
  // Thrown although the user has been told, so that the caller doesn't take a refusal for an empty
  // list.
  throw new Error(reply.msg || '加载失败')
}

/** `fault` says why there are no entries. */
export function useLoadedList(ask: () => Promise<ControlDescriptor[]>) {
  const newest = latest()
  const entries = shallowRef<readonly ControlDescriptor[]>([])
  // When `newest` yields nothing, the former entries stay.
  const { fault, load } = useLoad(async () => (entries.value = (await newest(ask())) ?? entries.value))
  void load()
  onDesignStored(() => void load())
  return reactive({ entries, fault, load })
}
