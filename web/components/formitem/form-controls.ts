import { controlSet } from './control-set'
import * as controls from './controls'

/** The controls of forms. A type that nobody knows is a labelled frame with nothing in it. */
export const formControls = controlSet({
  types: Object.values(controls),
  unknown: { type: '', framed: true },
})
