/*
 * Builds the two descriptors that tell the shared designer how to lay out portal pages and the
 * parts they embed. Each is a spread of the one before it, formDesigner into pageDesigner into
 * partDesigner, followed by overrides. A key that is not overridden keeps the inherited value, so
 * a change to the page's descriptor also reaches parts unless they set that key themselves.
 */
import { carriedStates } from '@/components/designer/core/button-states'
import {
  defaultWater,
  formDesigner,
  formStorage,
  type DesignerKind,
  type DesignStorage,
} from '@/components/designer/core/kind'
import { pageRenderers } from '@/components/portaldesign/show/page-renderers'
import { partRenderers } from '@/components/portaldesign/show/part-renderers'
import { pageDropRules, partDropRules } from './drop'

/**
 * A function, so that each new design gets a settings object of its own and edits to one cannot
 * show up in the next.
 */
const newForm = () => ({
  type: 'form',
  labelWidth: '100px',
  uiSize: 'small',
  labelPosition: 'left',
  headChange: '',
})

/** Lays out portal pages. */
export const pageDesigner: DesignerKind = {
  ...formDesigner,
  name: 'portal',
  renderers: pageRenderers,
  rules: pageDropRules,
  windowTitle: '数据中心设计',
  titleStart: '窗体设计-',
  storage: { ...formStorage, kind: 'data', fields: (_, btnstatus) => ({ formtype: 'data', btnstatus }) },
  newDesign: () => ({ list: [], form: newForm() }),
  completeSettings(settings) {
    settings.water ??= defaultWater()
  },
  buttonStates: carriedStates,
  preview: '/pshow',
  tools: ['copy', 'css', 'style'],
  tabs: ['data', 'palette'],
  firstTab: 'palette',
  folding: 'renewed',
  hasOneGround: true,
  canvasSelectsSettings: true,
  unknownRemark: '运行时不显示',
}

/** A part is stored as nothing but its design. */
const partStorage: DesignStorage = {
  kind: 'part',
  load: 'vue_getdesignmodelpart',
  save: 'vue_savedesignmodelpart',
  texts: (formcontrols) => ({ formcontrols }),
  fields: () => ({}),
}

/** Lays out what pages and forms embed as one control. */
export const partDesigner: DesignerKind = {
  ...pageDesigner,
  renderers: partRenderers,
  rules: partDropRules,
  windowTitle: '数据部件设计',
  titleStart: undefined,
  storage: partStorage,
  // A part starts with an empty water object, where a new page has none until completeSettings
  // gives it defaultWater().
  newDesign: () => ({ list: [], form: { water: {}, ...newForm() } }),
  completeSettings: () => undefined,
  settingsTool: {
    text: 'Part属性',
    // ??= leaves an empty text or a stored water object alone and fills only null or undefined.
    // ispart is set on each run, because the panel picks a part's script by that flag.
    complete(settings) {
      settings.water ??= {}
      settings.headChange ??= ''
      settings.ispart = true
    },
  },
  preview: '/partshow',
  tools: [],
  folding: 'none',
  takesPaste: false,
  hasStyles: false,
  canvasSelectsSettings: false,
  hasMask: false,
}
