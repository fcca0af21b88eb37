import { withMembers } from '../../variant'
import { slider } from '.'

/** On big screens a slider runs from 0 to 100, whatever its design says. */
export const screenSlider = withMembers(slider, () => ({ scale: {} }))
