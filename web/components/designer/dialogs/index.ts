import type { Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'

/** What the toolbar opens. */
export type DesignTool = 'states' | 'rights' | 'help' | 'style' | 'copy'

/** Each is there while it is open, and tells when it has closed. */
export const toolDialogs: Record<DesignTool, Component> = {
  states: lazyView(() => import('./ButtonStates.vue')),
  rights: lazyView(() => import('./ButtonRights.vue')),
  help: lazyView(() => import('./HelpText.vue')),
  style: lazyView(() => import('./FormStyle.vue')),
  copy: lazyView(() => import('./CopyForm.vue')),
}
