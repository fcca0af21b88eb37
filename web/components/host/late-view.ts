import { defineComponent, h, shallowRef, type Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'
import { useHost } from './use-host'

const Place = () => h('span', { 'aria-busy': true, style: { height: 'var(--el-component-size, 32px)' } })

/** Asks for the code of a component that comes on first use. */
export interface Late {
  preload(): Promise<unknown>
}

/**
 * A component that few pages have. Its code comes with the first design that names it, the scripts of its host wait for
 * it, and its place is kept free until then.
 */
export function lateView<View extends object = Component>(
  load: () => Promise<{ default: View }>,
): View & Late {
  const loaded = shallowRef<Component>()
  let loading: Promise<Component> | undefined
  const preload = () =>
    (loading ??= load().then(
      (module) => (loaded.value = module.default as Component),
      (error: unknown) => {
        loading = undefined
        throw error
      },
    ))
  /** Stands in until the code is there, and asks again when it was lost. */
  const Awaited = lazyView(preload, Place)

  const view: Component = defineComponent({
    inheritAttrs: false,
    setup(_props, { attrs, slots }) {
      if (!loaded.value) useHost()?.waitFor(preload())
      return () => h(loaded.value ?? Awaited, attrs, slots)
    },
  })
  return Object.assign(view as View, { preload })
}
