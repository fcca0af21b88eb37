import type { Component } from 'vue'
import { addressPart } from '@common/address-part'
import { Copy, Edit, Flow, Key, Question, Theme } from '@/kit/icons'
import { lazyView } from '@/lib/lazy-view'
import { confirm } from '@/lib/messages'
import type { Designer } from './core/designer'
import type { DesignTool } from './core/kind'
import { openGlobalStyles, openPreview } from './core/open-page'

export interface Tool {
  text: string
  icon: Component
  /** Beside saving and preview, before the design's name. */
  isFirst?: boolean
  /** It knows what is stored alone, which is what this question offers to change. */
  offer?: string
  /** Is there while it is open, and tells when it has closed. */
  dialog?: Component
  run?(): void
}

export const designTools: Record<DesignTool, Tool> = {
  copy: {
    text: '拷贝',
    icon: Copy,
    isFirst: true,
    offer: '拷贝只包含已保存的内容，是否先保存？',
    dialog: lazyView(() => import('./dialogs/CopyForm.vue')),
  },
  rights: { text: '按钮权限分配', icon: Key, dialog: lazyView(() => import('./dialogs/ButtonRights.vue')) },
  css: { text: '全局样式', icon: Theme, run: openGlobalStyles },
  style: { text: '窗体样式', icon: Edit, dialog: lazyView(() => import('./dialogs/FormStyle.vue')) },
  help: { text: '功能说明', icon: Question, dialog: lazyView(() => import('./dialogs/HelpText.vue')) },
  states: { text: '按钮状态机', icon: Flow, dialog: lazyView(() => import('./dialogs/ButtonStates.vue')) },
}

/** Before something is done with the design as it is stored: offers to store it first. Tells whether to go on. */
export async function offerSave(designer: Designer, question: string): Promise<boolean> {
  const isStored = () => !designer.isUnsaved && designer.loadState !== 'new'
  if (isStored() || !(await confirm(question, '保存'))) return true
  await designer.Jsonclick()
  return isStored()
}

/** Shows the design as it is stored. */
export async function preView(designer: Designer): Promise<void> {
  const { formid, kind } = designer
  if (!(await offerSave(designer, '预览只显示已保存的内容，是否先保存？'))) return
  // Nothing could be shown.
  if (designer.loadState === 'new') return
  openPreview(`${kind.preview}?formid=${addressPart(formid)}`)
}
