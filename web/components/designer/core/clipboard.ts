import type { ControlDescriptor } from '@common/design'
import { parseStrictRecord } from '@common/record-text'
import { say } from '@common/sentence'
import type { HostFeature } from '@/components/host'
import { exeCommandCopyText } from '@/lib/format/clipboard'
import { toast } from '@/lib/messages'
import type { ButtonStates } from './button-states'
import type { DesignerMembers } from './designer'
import { renew } from './keys'
import { placeFor } from './place'
import { pathTo } from './tree'

/** Controls travel between designs as JSON text. */
export interface ControlClipboard {
  /** Copies what is selected, with its old keys. */
  copyControl(): void
  /**
   * Places a copied control at the end of the list that holds the selected one, or wherever `placeFor` finds that it
   * belongs. Any other text is ignored, which the answer tells.
   */
  pasteControl(text: string): boolean
}

export const clipboard: HostFeature<ControlClipboard, DesignerMembers & ButtonStates> = (host) => ({
  copyControl() {
    if (!host.selected) return
    if (!exeCommandCopyText(JSON.stringify(host.selected))) return toast.warning('复制失败')
    const { name, title } = host.selected
    toast.done(say`控件[${String(name || title || '')}]复制成功`)
  },

  pasteControl(text) {
    const control = readControl(text)
    if (!control) return false
    if (!host.selected || !pathTo(host.controls.list, host.selected).length) {
      toast.hint('请先在画布中选中一个控件，再粘贴')
      return false
    }
    const place = placeFor(host, control, { atEnd: true })
    if (!place) return false
    const { list, index } = place
    renew(control, host)
    list.splice(index, 0, control)
    // The list's own, which the canvas follows.
    host.selected = list[index] ?? null
    host.touch()
    toast.done('粘贴成功')
    return true
  },
})

/** The control in a text; the settings of a whole form are none. */
function readControl(text: string): ControlDescriptor | undefined {
  if (!text.trimStart().startsWith('{')) return undefined
  try {
    const control = parseStrictRecord(text) as ControlDescriptor
    return control.type && typeof control.type === 'string' && control.type !== 'form' ? control : undefined
  } catch {
    return undefined
  }
}
