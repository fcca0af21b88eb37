import { latest } from '@common/latest'
import { isRefused, type OpReply } from '@common/reply'
import { say } from '@common/sentence'
import type { ControlDescriptor } from '@common/design'
import { reactive } from 'vue'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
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
  if (!isRefused(reply)) return Array.isArray(reply.result) ? reply.result : []
  void alertBox(say`自定义组件加载错误:${reply.msg ?? ''}`)
  throw new Error(reply.msg)
}

interface LoadedList {
  entries: readonly ControlDescriptor[]
  /** Why there are none. */
  fault: string
  load(): Promise<void>
}

export function useLoadedList(ask: () => Promise<ControlDescriptor[]>): LoadedList {
  const newest = latest()
  const list: LoadedList = reactive({
    entries: [],
    fault: '',
    async load() {
      list.fault = ''
      try {
        list.entries = (await newest(ask())) ?? list.entries
      } catch (error) {
        list.fault = failureText(error) || '加载失败'
      }
    },
  })
  void list.load()
  onDesignStored(() => void list.load())
  return list
}
