import { nextTick, toRaw } from 'vue'
import { addressPart } from '@common/address-part'
import { isOn, type ControlDescriptor, type FormSettings } from '@common/design'
import { safeUrl } from '@common/safe-url'
import { say } from '@common/sentence'
import { callAppParent } from '@/lib/bridge'
import { toast } from '@/lib/messages'
import { toggleFullScreen } from '@/lib/page'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import type { Host, HostFeature, Row } from './host'
import { partParameters } from './portal/address'
import { loadPath, type Directions } from './router-control'

/** What scripts, controls, the phone app and the main frame ask of any host. */
export interface HostMembers {
  valueChanged(field: string, value: unknown): void
  callParent(method: string, parameters?: unknown): void
  /** Called by the phone app, also for other forms' `callParent`. */
  appCallBack(message: unknown): void
  listenSerial(data: unknown): void
  getForm(): FormSettings
  getElement(kind: string, name: string): ControlDescriptor | undefined
  getTreeComponent(name: string): unknown
  getMyComp(name: string): unknown
  getUserTmp(name: string): unknown
  getCalendarViewPeriod(name: string): unknown[]
  doPlay(name: string, parameter: unknown): void
  setIframeSrc(name: string, address: string): void
  loadPartData(name: string, parameters: Row): void
  doFilter(gridName: string, parameters: unknown): void
  clearTableFilter(gridName: string): void
  setFullScreen(): void
  /** Redraws the nested pages after the screen has changed. */
  setScreen(): void
  loadCss(): Promise<void>
  openScan(): void
  openScan1(): void
  designKey(event: KeyboardEvent): void
  loadPath(path: string, keep?: unknown, index?: number, isInstead?: boolean): void
  /** Runs the host's last script and releases what the host holds. */
  leave(): void
}

declare global {
  interface Window {
    /** What the page around an Android scanner's browser puts into it. */
    AndroidWebView?: { ShowCapture(): void; showInfoFromJs(): void }
  }
}

export interface MemberOptions {
  /** The designer that Alt+G opens. */
  designer?: string
  directions?: Directions
}

export const members =
  (options: MemberOptions = {}): HostFeature<HostMembers> =>
  (host) =>
    membersOf(host, options)

const membersOf = (host: Host, { designer = 'formdesign', directions }: MemberOptions): HostMembers => ({
  valueChanged(field, value) {
    void host.pending.during(() => nextTick(() => host.valueChanged1?.(field, value)))
  },

  callParent(method, parameters) {
    if (isOn(host.formpara.appwindow)) return callAppParent({ method, para: parameters })
    const values: unknown[] = Array.isArray(parameters) ? parameters : [parameters]
    for (let { parent } = host; parent; { parent } = parent) {
      const operation: unknown = Reflect.get(parent, method)
      if (typeof operation === 'function') Reflect.apply(operation, parent, values)
    }
  },

  appCallBack(message) {
    host.onAppMsg?.(message)
  },

  listenSerial(data) {
    host.serialEvent?.(data)
  },

  getForm: () => host.controls.form,

  getElement(kind, name) {
    const lists: Record<string, ControlDescriptor[]> = {
      button: host.buttonControls,
      input: host.inputControls,
      grid: host.gridControls,
    }
    return lists[kind]?.find((control) => control.name === name)
  },

  getTreeComponent(name) {
    const tree = host.zolvatreerefs[name]
    if (!tree) toast.warning(say`树形组件${name}不存在`)
    return tree
  },

  getMyComp: (name) => host.comprefs[name],
  getUserTmp: (name) => host.usertmpobj[name]?.inner ?? null,

  getCalendarViewPeriod(name) {
    const calendar = host.calendar[name]
    if (calendar) return calendar.getCurPeriod()
    toast.warning('日历控件未找到')
    return []
  },

  doPlay(name, parameter) {
    const player = host.videorefs[name]
    if (player) player.doPlay(parameter)
    else toast.failure('组件未找到')
  },

  setIframeSrc(name, address) {
    const control = host.findControl(name)
    if (control) (control.options ??= {}).src = safeUrl(address)
  },

  loadPartData(name, parameters) {
    const part = host.userControls.find((control) => control.name === name)
    if (!part) return
    partParameters(host, part, parameters)
    part.objkey = (Number(part.objkey) || 0) + 1
  },

  doFilter: (gridName, parameters) => host.tbrefs[gridName]?.doFilter(parameters),
  clearTableFilter: (gridName) => host.tbrefs[gridName]?.clearFilter(),

  setFullScreen: toggleFullScreen,

  setScreen() {
    if (host.router) host.router.key = String(Date.now())
  },

  async loadCss() {
    try {
      const css = accepted(await callOperation('sysrun_getcss'))
      host.formcss1 = typeof css === 'string' ? css : ''
    } catch (error) {
      tellFailure(error)
    }
  },

  openScan: () => scanner()?.ShowCapture(),
  openScan1: () => scanner()?.showInfoFromJs(),

  designKey: (event) => openDesigner(designer, host, event),
  loadPath: (path, keep, index, isInstead) => loadPath(host, path, keep, index, directions, isInstead),

  leave() {
    if (!host.scope.active) return
    host.beforedestroy?.()
    host.scope.stop()
    if (toRaw(window.activehost) === toRaw(host)) window.activehost = host.parent ?? undefined
  },
})

function scanner(): Window['AndroidWebView'] {
  if (!window.AndroidWebView) toast.warning('当前设备不支持扫码')
  return window.AndroidWebView
}

/** Alt+G: whoever may design forms changes the one on the screen. */
function openDesigner(designer: string, { formid }: Host, { altKey, code }: KeyboardEvent): void {
  if (!altKey || code !== 'KeyG') return
  window.open(`go.htm#/${designer}?formid=${addressPart(formid)}`, '_blank', 'noopener')
}
