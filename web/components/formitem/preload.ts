import { toRaw } from 'vue'
import { walkControls } from '@common/design'
import type { Host } from '@/components/host'
import type { Renderers } from './renderers'

/** Asks for all that the controls of a host's design load on first use, at any depth, before they are drawn. */
export function preloadControls(host: Host, renderers: Renderers): void {
  const types = new Set<object>()
  for (const config of walkControls(toRaw(host.controls.list))) {
    const control = renderers.find(config.type)
    const { component, preload } = control
    if (preload) host.waitFor(preload(config, host))
    if (component?.preload && !types.has(control)) host.waitFor(component.preload())
    types.add(control)
  }
}
