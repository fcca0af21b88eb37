/*
 * Fills each designer with all the fixed entries of its palette, without anybody dragging them. A
 * table joins each designer's kind with its palette and property panel, and `dropAll` takes one
 * row of it. There every entry goes through `addControl` into the designer's own list, is found
 * again at the end of that list, and is completed as on the canvas. The designer is returned along
 * with the controls, because they are the very objects in its list or in rows of it.
 */
import '@/lib/test-page'
import '@/components/host/testing'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { formPalette } from '@/components/controls'
import { formPanel, type PanelKind } from '@/components/controlset/panel-kind'
import { addControl } from '@/components/designer/canvas/add'
import { completeOnCanvas } from '@/components/designer/canvas/complete'
import { createDesigner } from '@/components/designer/core/create-designer'
import type { Designer } from '@/components/designer/core/designer'
import { formDesigner, type DesignerKind } from '@/components/designer/core/kind'
import { layoutRows } from '@/components/designer/palette/offered'
import type { Palette } from '@/components/designer/palette/palette'
import { pageDesigner, partDesigner } from '@/components/portaldesign/designer/kinds'
import { pagePalette, partPalette } from '@/components/portaldesign/palette'
import { portalPanel } from '@/components/portaldesign/panel/portal-panel'
import { screenDesigner } from '@/components/screendesign/kind'
import { screenPalette } from '@/components/screendesign/palette'
import { screenPanel } from '@/components/screendesign/panel/screen-panel'

/** What one designer offers. */
interface Catalogue {
  kind: DesignerKind
  palette: Palette
  /**
   * Not used by `dropAll`; it is there for those who go on to the settings of the dropped
   * controls.
   */
  panel: PanelKind
}

/**
 * `satisfies` checks the rows but keeps their four names, so `keyof typeof catalogues` is not just
 * any string.
 */
export const catalogues = {
  form: { kind: formDesigner, palette: formPalette, panel: formPanel },
  portal: { kind: pageDesigner, palette: pagePalette, panel: portalPanel },
  part: { kind: partDesigner, palette: partPalette, panel: portalPanel },
  screen: { kind: screenDesigner, palette: screenPalette, panel: screenPanel },
} satisfies Record<string, Catalogue>

/** A designer with everything that its palette offers, dropped one below the other, and the controls that came of it. */
export function dropAll(
  { kind, palette }: Catalogue,
  dataSets: readonly DataModelEntry[],
): { designer: Designer; dropped: ControlDescriptor[] } {
  const designer = createDesigner(kind, 'gallery')
  designer.setDataList(dataSets)
  // Taken once and read after each drop, so it has to stay the same array while controls are
  // added.
  const { list } = designer.controls
  const dropped = palette.groups.flatMap(({ entries, dragged }) => {
    // Parts and components of the company's own are designs of their own.
    if (typeof entries === 'function') return []
    return entries.flatMap((entry) => {
      // Where the page takes only one group, anything of another group first gets a layout row to
      // stand in. The control is then the last item in that row's first column, not the last of
      // the list.
      const { group } = kind.rules.page
      const needsRow = group !== undefined && group !== dragged
      designer.doSelect(null)
      if (needsRow) addControl(designer, layoutRows[0] ?? {}, group)
      designer.doSelect(null)
      addControl(designer, entry, dragged)
      const row = list.at(-1)
      const control = needsRow ? row?.cols?.[0]?.items?.at(-1) : row
      // An entry that didn't land where expected stops everything here, instead of silently
      // missing from the catalogue.
      if (!control || control.type !== entry.type) throw new Error(`${String(entry.type)} can't be dropped`)
      completeOnCanvas(control, kind.name)
      // Only so can buttons name it.
      if (control.type === 'view') control.mobiledistypepc = 'rtl'
      return [control]
    })
  })
  return { designer, dropped }
}
