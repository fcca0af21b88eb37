import type { ControlDescriptor } from '@common/design'
import type { DesignVariant } from '@/components/designer/core/control-design'

type Options = Record<string, unknown>

const offered = ({ title, icon }: ControlDescriptor, options: Options, more: ControlDescriptor) => ({
  defaults: { title, icon, ...more, options },
})

/** An input as the palette of portal pages offers it: its title has a colour, and its place and field are open. */
export function portalInput(
  form: ControlDescriptor,
  options: Options,
  more: ControlDescriptor = {},
): { portal: DesignVariant } {
  return { portal: offered(form, { ...options, labelcolor: '#606266' }, more) }
}

/** The same for big screens too, where titles take the colour of the screen's settings. */
export function pageInput(
  form: ControlDescriptor,
  options: Options,
  more: ControlDescriptor = {},
): { portal: DesignVariant; screen: DesignVariant } {
  return { ...portalInput(form, options, more), screen: offered(form, options, more) }
}
