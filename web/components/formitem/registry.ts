import type { ControlDefinition } from './control'
import * as controls from './controls'
import { notBuilt } from './controls/notbuilt'

const byType = new Map([...Object.values(controls), ...notBuilt].map((control) => [control.type, control]))

/** A type that nobody knows is a labelled frame with nothing in it. */
const unknown: ControlDefinition = { type: '', framed: true }

export function findControl(type = ''): ControlDefinition {
  return byType.get(type) ?? unknown
}
