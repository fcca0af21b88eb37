import { defineComponent, h, shallowRef, type Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'
import { useHost } from '@/components/host'
import type { ControlComponent } from '../control'

const Place = () => h('span', { 'aria-busy': true, style: { height: 'var(--el-component-size, 32px)' } })

/**
 * A control that few forms have. Its code comes with the first design that names it, the scripts of its host wait for
 * it, and its place is kept free until then.
 */
export function lazily(load: () => Promise<{ default: ControlComponent }>): ControlComponent {
  const loaded = shallowRef<Component>()
  const preload = async () => (loaded.value ??= (await load()).default)
  /** Stands in until the code is there, and asks again when it was lost. */
  const Awaited = lazyView(preload, Place)

  const control: Component = defineComponent({
    inheritAttrs: false,
    setup(_props, { attrs, slots }) {
      if (!loaded.value) useHost()?.waitFor(preload())
      return () => h(loaded.value ?? Awaited, attrs, slots)
    },
  })
  return Object.assign(control as ControlComponent, { preload })
}
