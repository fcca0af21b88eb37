import { view } from '.'
import { withMembers } from '../../variant'

/** In a part a block stands in its place, on phones too. */
export const partView = withMembers(view, () => ({ ismobile: false }))
