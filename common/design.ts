/** One control of a design. Designs carry many more keys; each control type knows its own. */
export interface ControlDescriptor {
  type?: string
  key?: string
  name?: string
  title?: string
  field?: string
  datasource?: string
  options?: Record<string, unknown>
  items?: ControlDescriptor[]
  cols?: ControlDescriptor[]
  headeritems?: ControlDescriptor[]
  asideitems?: ControlDescriptor[]
  mainitems?: ControlDescriptor[]
  [key: string]: unknown
}

const containerLists = ['cols', 'headeritems', 'asideitems', 'mainitems'] as const

/** The lists of children that a walk goes into: `items` when the control has them, else the other containers. */
export function childLists(control: ControlDescriptor): ControlDescriptor[][] {
  if (control.items) return [control.items]
  return containerLists.flatMap((name) => (control[name] ? [control[name]] : []))
}

/** Every control of a design, depth first, each before its children. */
export function* walkControls(controls: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of controls) {
    yield control
    for (const children of childLists(control)) yield* walkControls(children)
  }
}
