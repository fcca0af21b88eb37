/*
 * Describes the designer of big screens as the page designer with some entries replaced. The
 * spreads must come first, in the storage settings too, because later entries win.
 */
import type { DesignerKind } from '@/components/designer/core/kind'
import { pageDesigner } from '@/components/portaldesign/designer/kinds'
import { screenRenderers } from '@/components/screenshow/screen-renderers'
import { screenLook } from '@/components/screenshow/screen-look'
import { screenDropRules } from './drop'

/** Lays out big screens. */
export const screenDesigner: DesignerKind = {
  ...pageDesigner,
  name: 'screen',
  renderers: screenRenderers,
  rules: screenDropRules,
  windowTitle: '大屏设计',
  titleStart: '大屏设计-',
  storage: {
    ...pageDesigner.storage,
    kind: 'screen',
    fields: (_, btnstatus) => ({ formtype: 'screen', btnstatus }),
  },
  newDesign: () => ({
    list: [],
    form: { ...pageDesigner.newDesign().form, bgcolor: '#282c34', bgimg: '' },
  }),
  // Changes the stored settings in place, and fills the colour only where it is null or undefined.
  completeSettings(settings) {
    settings.bgcolor ??= '#282c34'
  },
  preview: '/scshow',
  look: screenLook,
}
