import * as controls from './controls'
import { createRenderers } from './renderers'

/** What forms can draw. A type that nobody knows is a labelled frame with nothing in it. */
export const formRenderers = createRenderers({
  types: Object.values(controls),
  unknown: { type: '', framed: true },
})
