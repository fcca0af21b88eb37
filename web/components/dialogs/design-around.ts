import { inject, provide, type InjectionKey } from 'vue'
import { overlayAround } from './overlay-around'

/** The form or page that a component is part of. */
export interface DesignAround {
  id: string
  /** Nothing else stands in the window: the design's styles are those of the whole page. */
  hasWindow: boolean
  /** Its id and those of the designs around it or below its dialog, whose styles all reach the dialogs that it opens. */
  ids: readonly string[]
}

const designKey: InjectionKey<DesignAround> = Symbol('design')

export function designAround(): DesignAround | undefined {
  return inject(designKey, undefined)
}

/** For the setup of the component that shows a design. */
export function provideDesign(id: string, isInner: boolean): void {
  const { ids = [] } = designAround() ?? {}
  provide(designKey, { id, hasWindow: !isInner && !overlayAround(), ids: [...ids, id] })
}
