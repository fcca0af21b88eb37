import { isOn, type FormDesign, type FormSettings } from '@common/design'
import type { Host, HostFeature } from '@/components/host'
import { formRenderers } from '@/components/formitem/form-renderers'
import type { Renderers } from '@/components/formitem/renderers'
import { buttonStates, type ButtonStates } from './button-states'
import type { DesignerName } from './control-design'
import type { DesignerMembers } from './designer'
import { formDropRules, type DropRules } from './drop'

/** What one designer does differently from the others: the page is the same for all. */
export interface DesignerKind {
  name: DesignerName
  /** What the page that is designed draws with. */
  renderers: Renderers
  rules: DropRules
  /** The window's title, and what stands before the design's own when that is to be the title. */
  windowTitle: string
  titleStart?: string | undefined
  storage: DesignStorage
  /** What a new design begins with. */
  newDesign(): FormDesign
  /** Adds the settings that older designs lack. */
  completeSettings(settings: FormSettings): void
  /** The tool that selects the settings of the whole design, and what these get by it. */
  settingsTool: { text: string; complete(settings: FormSettings): void }
  /** Keys that a selected control of a type gets when it lacks them, as empty texts. */
  emptyKeys: Record<string, readonly string[]>
  buttonStates: HostFeature<ButtonStates, Pick<DesignerMembers, 'controls'>>
  /** The page that shows the stored design. */
  preview: '/show' | '/pshow' | '/partshow' | '/scshow'
  /** What the toolbar has beside saving, preview and settings, in its order. */
  tools: readonly DesignTool[]
  /** What the left column holds, and what is open there at first. Data sets belong to an id, and are missing without. */
  tabs: readonly DesignTab[]
  firstTab: DesignTab
  /** How the columns beside the canvas fold. "renewed" ones begin anew when they are opened again. */
  folding: 'kept' | 'renewed' | 'none'
  /** A control can be pasted from the clipboard. */
  takesPaste: boolean
  /** The page's own style sheet and the one of all pages show on the canvas. */
  hasStyles: boolean
  /** The page has one colour behind its controls; a form's lie on a sheet of their own. */
  hasOneGround?: boolean
  /** What the designed page looks like, where that is not the look of forms. */
  look?(host: Host): object
  /** A click beside all controls selects the settings of the whole design. */
  canvasSelectsSettings: boolean
  /** A mask lies over the page while a design is loaded or saved. */
  hasMask: boolean
  /** Stands on the canvas with a control that the page will not show. */
  unknownRemark?: string
}

export type DesignTool = 'copy' | 'rights' | 'css' | 'style' | 'help' | 'states'
export type DesignTab = 'data' | 'palette' | 'tree'

/** How designs travel. */
export interface DesignStorage {
  /** What the server keeps the design as. */
  kind: 'form' | 'data' | 'screen' | 'part'
  load: 'vue_getdesignmodel' | 'vue_getdesignmodelpart'
  save: 'vue_savedesignmodel' | 'vue_savedesignmodelpart'
  /** What is asked beside the id. */
  question?: { cache: string }
  /** The texts in a reply's `result`. */
  texts(result: unknown): StoredTexts
  /** What a save sends beside the id and the design. */
  fields(settings: FormSettings, btnstatus: string): { formtype?: string; state?: string; btnstatus?: string }
}

export interface StoredTexts {
  formcontrols?: unknown
  btnstatus?: unknown
}

/** Forms, pages and big screens share a store, which tells them apart by `formtype`. */
export const formStorage: DesignStorage = {
  kind: 'form',
  load: 'vue_getdesignmodel',
  save: 'vue_savedesignmodel',
  question: { cache: '0' },
  texts: (result) => (result && typeof result === 'object' ? result : {}),
  fields: ({ stopuse }, btnstatus) => ({ formtype: 'form', state: isOn(stopuse) ? '1' : '0', btnstatus }),
}

export const defaultWater = () => ({
  show: false,
  fontsize: '16px',
  width: 100,
  height: 60,
  text: '防伪水印',
})

export const formDesigner: DesignerKind = {
  name: 'form',
  renderers: formRenderers,
  rules: formDropRules,
  windowTitle: '窗体设计',
  titleStart: '窗体-',
  storage: formStorage,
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
    settings.water ??= defaultWater()
  },
  settingsTool: {
    text: 'Form属性',
    complete(settings) {
      settings.type ??= 'form'
      settings.headChange ??= ''
    },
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
  buttonStates,
  preview: '/show',
  tools: ['copy', 'rights', 'css', 'style', 'help', 'states'],
  tabs: ['data', 'palette', 'tree'],
  firstTab: 'data',
  folding: 'kept',
  takesPaste: true,
  hasStyles: true,
  canvasSelectsSettings: false,
  hasMask: true,
}
