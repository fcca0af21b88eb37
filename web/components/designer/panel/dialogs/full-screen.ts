import { inject, onMounted, provide, reactive, type InjectionKey } from 'vue'

/** Flipped by a double-click on the title of a growing dialog, which names it in its attribute `para`. */
interface FullScreen extends Record<string, unknown> {
  fullscreen: boolean
}

const key: InjectionKey<FullScreen> = Symbol('full screen')

/** For what holds the dialogs of a panel. They share the switch, and the page finds it as `panelhost`. */
export function provideFullScreen(): void {
  const state = reactive<FullScreen>({ fullscreen: false })
  provide(key, state)
  onMounted(() => (window.panelhost = state))
}

export const useFullScreen = (): FullScreen => inject(key, () => reactive({ fullscreen: false }), true)
