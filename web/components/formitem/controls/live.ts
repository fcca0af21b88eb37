import type { ControlDefinition } from '../control'
import { withMembers } from '../variant'

/** A widget that shows its data on designers' canvases too. */
export const live = (control: ControlDefinition) => withMembers(control, () => ({ bdev: false }))
