import type { FormDesign, FormSettings } from '@common/design'
import type { DesignerName } from './control-design'

/** What one designer does differently from the others: the page is the same for all. */
export interface DesignerKind {
  name: DesignerName
  /** The window's title while the design has none, and what stands before the design's own. */
  windowTitle: string
  titleStart: string
  operations: { load: string; save: string }
  /** What the server keeps the design as. */
  formtype: 'form' | 'data' | 'screen'
  /** What a new design begins with. */
  newDesign(): FormDesign
  /** Adds the settings that older designs lack. */
  completeSettings(settings: FormSettings): void
  /** Keys that a selected control of a type gets when it lacks them, as empty texts. */
  emptyKeys: Record<string, readonly string[]>
  /** A control can be pasted from the clipboard. */
  takesPaste: boolean
}

export const formDesigner: DesignerKind = {
  name: 'form',
  windowTitle: '窗体设计',
  titleStart: '窗体-',
  operations: { load: 'vue_getdesignmodel', save: 'vue_savedesignmodel' },
  formtype: 'form',
  newDesign: () => ({
    list: [],
    form: {
      type: 'form',
      labelWidth: '100px',
      watchs: [],
      uiSize: 'small',
      labelPosition: 'left',
      mobilebgimg: true,
      headChange: '',
      helpInfo: '',
    },
  }),
  completeSettings(settings) {
    settings.css ??= ''
    settings.toolbtns ??= []
    settings.water ??= { show: false, fontsize: '16px', width: 100, height: 60, text: '防伪水印' }
  },
  emptyKeys: {
    table: [
      'selectionchange',
      'selectall',
      'select',
      'cellclick',
      'celldblclick',
      'rowclick',
      'rowdblclick',
      'currentchange',
      'rowstyle',
      'cellstyle',
    ],
  },
  takesPaste: true,
}
