import { inject, provide, type InjectionKey } from 'vue'

/** The dialog or drawer around a component, whichever host opened it. */
export interface OverlayAround {
  isOpen(): boolean
  /** Closes it without questions. */
  close(): void
}

const aroundKey: InjectionKey<OverlayAround> = Symbol('overlay')

export function provideOverlay(around: OverlayAround): void {
  provide(aroundKey, around)
}

export function overlayAround(): OverlayAround | undefined {
  return inject(aroundKey, undefined)
}
