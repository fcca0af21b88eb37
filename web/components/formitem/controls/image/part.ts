import { defineControl } from '../../control'
import { placeStyle } from '../../item/box-style'
import { image } from '.'

/** In a part pictures may stand anywhere, one over the other. */
export const partImage = defineControl({
  ...image,
  box: (config) => (config.position ? { ...placeStyle(config), width: 'auto', height: 'auto' } : undefined),
})
