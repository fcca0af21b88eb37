import { lazyView } from '@/lib/lazy-view'
import type { Panel } from '../panel'
import type { Target } from '../rows'

const ComponentSettings = lazyView(() => import('./ComponentSettings.vue'))

/** "配置组件" of a template component: its template and scripts, each stored as it is typed. */
export function openComponentSettings(target: Target, panel: Panel): void {
  panel.openEntry({ title: '组件设置', entry: target, component: ComponentSettings, growing: true })
}
