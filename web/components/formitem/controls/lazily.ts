import { h } from 'vue'
import { lazyView } from '@/lib/lazy-view'
import type { ControlComponent } from '../control'

/** A control that few forms have comes when it is drawn; its place is kept free until then. */
export function lazily(load: () => Promise<{ default: ControlComponent }>): ControlComponent {
  const Place = () => h('span', { 'aria-busy': true, style: { height: 'var(--el-component-size, 32px)' } })
  return lazyView<ControlComponent>(load, Place)
}
