import { nextTick } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { msg } from '@/lib/messages'
import type { Host } from './host'

/** Shows another page in the form's router control. With `keep` a page that was shown before stays as it was. */
export function loadPath(host: Host, path: string, keep?: unknown, index?: number): void {
  const { router } = host
  if (!router) {
    console.warn('不存在路由组件', path)
    return msg('不存在路由组件', '3')
  }
  const target = path.trim().replace(/^(?=[^/])/, '/')
  const current = Number(router.curindex ?? 0)
  if (!isOn(router.animition)) router.direction = ''
  else router.direction = direction(router, (index ?? current) - current)
  router.flag ??= '1'
  router.curindex = index ?? 0

  void nextTick(() => {
    const now = String(Date.now())
    // The same path again is a way too.
    host.options.go(`${target}${target.includes('?') ? '&' : '?'}t=${now}`, () => {
      // The control draws a page afresh for a new flag, and the page reads the address then.
      router.flag = keep ? target : now
    })
  })
}

function direction({ animitype, direction: before }: ControlDescriptor, step: number): unknown {
  if (animitype === 'io') return 'slide-fade'
  if (animitype !== 'lr') return ''
  if (step === 0) return before ?? ''
  return step < 0 ? 'slide-left' : 'slide-right'
}
