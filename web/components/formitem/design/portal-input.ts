import type { ControlDescriptor } from '@common/design'
import type { DesignVariant } from '@/components/designer/core/control-design'

/** An input as the palette of portal pages offers it: its title has a colour, and its place and field are open. */
export function portalInput(
  { type, title, icon }: ControlDescriptor,
  options: Record<string, unknown>,
  more: ControlDescriptor = {},
): { portal: DesignVariant } {
  const defaults = { type, title, icon, name: '', display: '', ...more }
  return { portal: { defaults: { ...defaults, options: { ...options, labelcolor: '#606266' } } } }
}
