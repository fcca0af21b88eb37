import type { ControlDesign, DesignerName } from '@/components/designer/core/control-design'

/** Some have rows beside their designs, which others share. */
const modules = import.meta.glob<object>('./controls/*/design.ts', { eager: true })

const isDesign = (one: unknown): one is ControlDesign =>
  typeof one === 'object' && one !== null && 'defaults' in one

/** What designers know of the types of controls. */
export const allDesigns: readonly ControlDesign[] = Object.values(modules)
  .flatMap((module) => Object.values(module).flat())
  .filter(isDesign)
const byType = new Map(allDesigns.map((design) => [design.type, design]))

/** What one designer knows of a type. Without a design it shows as a field with its title. */
export function findDesign(type = '', designer: DesignerName = 'form'): ControlDesign | undefined {
  const design = byType.get(type)
  return design && { ...design, ...design.variants?.[designer] }
}
