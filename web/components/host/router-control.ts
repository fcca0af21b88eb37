import { nextTick } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import type { Host } from './host'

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
  const target = path.trim().replace(/^(?=[^/])/, '/')
  const current = Number(router.curindex ?? 0)
  if (!isOn(router.animition)) router.direction = ''
  else router.direction = direction(router, (index ?? current) - current, directions)
  router.flag ??= '1'
  router.curindex = index ?? 0

  void nextTick(() => {
    const now = String(Date.now())
    // The same path again is a way too.
    const address = `${target}${target.includes('?') ? '&' : '?'}t=${now}`
    // The control draws a page afresh for a new flag, and the page reads the address then.
    host.options.go(address, () => (router.flag = keep ? target : now), isInstead)
  })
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
