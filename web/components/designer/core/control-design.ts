import type { CSSProperties, StyleValue } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { ControlComponent } from '@/components/formitem'
import type { FormItem } from '@/components/formitem/item/item'
import type { EventRow, PanelRow } from '../panel/rows'

/** The designers whose palettes, canvases and panels differ. */
export type DesignerName = 'form' | 'portal' | 'screen'

/** What only designers need to know of a type of control. It stands in the control's folder, as `design.ts`. */
export interface ControlDesign {
  type: string
  /** What the palette offers: a descriptor without a key. Nobody writes into it; a drop takes a copy. */
  defaults: ControlDescriptor
  preview?: CanvasPreview
  /** What other designers offer and draw in place of these two. */
  variants?: Partial<Record<DesignerName, DesignVariant>>
  /** The properties, without those that all controls share. */
  rows?: Partial<Record<DesignerName, readonly PanelRow[]>>
  events?: Partial<Record<DesignerName, readonly EventRow[]>>
}

export type DesignVariant = Partial<Pick<ControlDesign, 'defaults' | 'preview'>>

/** How a control shows on the canvas. */
export interface CanvasPreview {
  /** The look of its frame: "grid" for containers and blocks, "item" (the default) for all else. */
  frame?: 'item' | 'grid' | 'none'
  /** Stands in the labelled field frame. */
  labelled?: boolean
  /**
   * Draws it. Without one the component that forms use does, with an item whose value is the control's default value.
   * Either gets the item as `item`; containers draw their children by the slot `items`.
   */
  component?: ControlComponent
  /** A click selects the control, and nothing in it can be used. */
  still?: boolean
  /** What its outer box has other than that of any control. */
  box?(config: ControlDescriptor): CSSProperties
  /** It lies above the page, and so do its handles. */
  raised?: boolean
}

/** What a container on the canvas hands to its slot `items`, which draws the list that controls are dropped into. */
export interface CanvasSlots {
  items(children: {
    list?: ControlDescriptor[]
    /** Makes a missing list part of the design and gives it, when it is to take its first control. */
    create?(): ControlDescriptor[]
    /** Tells the lists of one container apart: "1" to "3" for the areas of a page container, else the position in `cols`. */
    mark?: string | number
    /** Its entries are dragged by their handle, not at any point. */
    byHandle?: boolean
    style?: StyleValue
    /** Controls are as wide as their design says. */
    ownWidths?: boolean
    /** Its entries are the buttons of this group, and draw themselves with its item. */
    buttonsOf?: FormItem
  }): unknown
}

/** Its defaults need not name their type, nor say that it is shown. */
export function defineDesign({ type, variants = {}, ...design }: ControlDesign): ControlDesign {
  const typed = (defaults: ControlDescriptor) => ({ defaults: { type, visible: true, ...defaults } })
  const typedVariants = Object.entries(variants).map(([designer, { defaults, ...variant }]) => [
    designer,
    { ...variant, ...(defaults && typed(defaults)) },
  ])
  return { ...design, type, ...typed(design.defaults), variants: Object.fromEntries(typedVariants) }
}
