import type { Component } from 'vue'
import { addressPart } from '@common/address-part'
import { Copy, Edit, Flow, Key, Question, Theme } from '@/kit/icons'
import { lazyView } from '@/lib/lazy-view'
import { confirm } from '@/lib/messages'
import type { Designer } from './core/designer'
import type { DesignTool } from './core/kind'

export interface Tool {
  text: string
  icon: Component
  /** Beside saving and preview, before the design's name. */
  isFirst?: boolean
  /** Is there while it is open, and tells when it has closed. */
  dialog?: Component
  run?(): void
}

export const designTools: Record<DesignTool, Tool> = {
  copy: { text: '拷贝', icon: Copy, isFirst: true, dialog: lazyView(() => import('./dialogs/CopyForm.vue')) },
  rights: { text: '按钮权限分配', icon: Key, dialog: lazyView(() => import('./dialogs/ButtonRights.vue')) },
  css: { text: '全局样式', icon: Theme, run: () => openWindow('go.htm#/css') },
  style: { text: '窗体样式', icon: Edit, dialog: lazyView(() => import('./dialogs/FormStyle.vue')) },
  help: { text: '功能说明', icon: Question, dialog: lazyView(() => import('./dialogs/HelpText.vue')) },
  states: { text: '按钮状态机', icon: Flow, dialog: lazyView(() => import('./dialogs/ButtonStates.vue')) },
}

/** Shows the design as it is stored, and offers to store it first. */
export async function preView(designer: Designer): Promise<void> {
  const { formid, kind } = designer
  const isStored = () => !designer.isUnsaved && designer.loadState !== 'new'
  if (!isStored() && (await confirm('预览只显示已保存的内容，是否先保存？', '保存'))) {
    await designer.Jsonclick()
    if (!isStored()) return
  }
  // Nothing could be shown.
  if (designer.loadState === 'new') return
  const client = location.href.includes('zolva') ? '../zolva/go.htm' : '../'
  openWindow(`${client}#${kind.preview}?formid=${addressPart(formid)}`)
}

function openWindow(address: string): void {
  window.open(address, '_blank', 'noopener')
}
