import type { ControlDesign, DesignerName } from '@/components/designer/core/control-design'
import * as types from './design/types'

export const allDesigns: readonly ControlDesign[] = Object.values(types).flat()

const byType = new Map(allDesigns.map((design) => [design.type, design]))

/** What one designer knows of a type. Without a design it shows as a field with its title. */
export function findDesign(type = '', designer: DesignerName = 'form'): ControlDesign | undefined {
  const design = byType.get(type)
  return design && { ...design, ...design.variants?.[designer] }
}
