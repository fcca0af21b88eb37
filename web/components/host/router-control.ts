import { inject, nextTick, onScopeDispose, toRaw, type InjectionKey } from 'vue'
import { onBeforeRouteLeave, onBeforeRouteUpdate, type LocationQuery, type Router } from 'vue-router'
import { isOn, type ControlDescriptor } from '@common/design'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import { clientRoute } from '@/lib/page/client-route'
import { losesUnsaved, standInside, type RecordHost } from '@/lib/unsaved'
import type { Host } from './host'

export interface InnerPage {
  address: string
  /** The control draws a page afresh for a new one. */
  flag: string
}

/** The pages that a router control shows, beside the address of the page that it stands on. */
export interface InnerPages {
  router: Router
  /** The page that comes is the control's own choice: nobody is there to answer questions. */
  isByItself: boolean
  /** False when the user stays with the unsaved data of the page before. */
  show(page: InnerPage, isInstead?: boolean): Promise<boolean>
}

/** Asked before an inner page that holds unsaved data gives way to the next. */
export const mayReplaceKey: InjectionKey<() => boolean | Promise<boolean>> = Symbol('may replace')

/** For the setup of a form's page inside another one: whatever leads away from there asks about its unsaved data. */
export function guardInnerPage(form: () => RecordHost | undefined): void {
  onScopeDispose(standInside(form))
  const mayReplace = inject(mayReplaceKey, () => true)
  const mayGo = () => {
    const host = form()
    return !host || !losesUnsaved(host) || mayReplace()
  }
  onBeforeRouteLeave(mayGo)
  onBeforeRouteUpdate(mayGo)
}

/** What an address says of its page. Dialogs on a phone and ways inside the page add only a time to it. */
export function openedWith(query: LocationQuery): string {
  return JSON.stringify({ ...query, activeDate: undefined, t: undefined })
}

/** By their host, as soon as its router control is drawn. */
export const innerPages = new WeakMap<object, InnerPages>()

/** What the animation of a page's change is called, by where the new page comes from. */
export interface Directions {
  before: string
  after: string
  anywhere: string
}

const defaultDirections: Directions = { before: 'slide-left', after: 'slide-right', anywhere: 'slide-fade' }

/**
 * Shows another page in the form's router control. With `keep` a page that was shown before stays as it was. What the
 * control shows by itself comes with `isInstead`: nobody wants to go back through that.
 */
export function loadPath(
  host: Host,
  path: string,
  keep?: unknown,
  index?: number,
  directions = defaultDirections,
  isInstead?: boolean,
): void {
  const { router } = host
  if (!router) {
    console.warn('不存在路由组件', path)
    return toast.hint('不存在路由组件')
  }
  const target = clientRoute(path) ?? path.trim().replace(/^(?=[^/])/, '/')
  const { curindex, direction: lastDirection } = router
  const current = Number(curindex ?? 0)
  if (!isOn(router.animition)) router.direction = ''
  else router.direction = direction(router, (index ?? current) - current, directions)
  router.flag ??= '1'
  router.curindex = index ?? 0

  void nextTick(async () => {
    const pages = innerPages.get(toRaw(host))
    if (!pages) return
    const { matched, query } = pages.router.resolve(target)
    if (!matched.length) return toast.warning(say`页面[${target.split('?')[0] ?? ''}]不存在`)
    // It would show itself in itself again, and never come to an end.
    if (isInstead && standsIn(host, query.formid)) return toast.warning('路由组件不能显示所在的页面')
    const now = String(Date.now())
    const address = `${target}${target.includes('?') ? '&' : '?'}t=${now}`
    const hasLeft = await pages.show({ address, flag: keep ? target : now }, isInstead)
    if (!hasLeft) Object.assign(router, { curindex, direction: lastDirection })
  })
}

function standsIn(host: Host | null, formid: unknown): boolean {
  return host !== null && (host.formid === formid || standsIn(host.parent, formid))
}

function direction(
  { animitype, direction: last }: ControlDescriptor,
  step: number,
  { before, after, anywhere }: Directions,
): unknown {
  if (animitype === 'io') return anywhere
  if (animitype !== 'lr') return ''
  if (step === 0) return last ?? ''
  return step < 0 ? before : after
}
