import { withMembers } from '../../variant'
import { layout } from '.'

/** On portal pages a row has no look of its own for phones. */
export const portalLayout = withMembers(layout, () => ({ ismobile: false }))
