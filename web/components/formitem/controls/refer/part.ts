import { withMembers } from '../../variant'
import { portalRefer } from './portal'

/** In a part what is typed and not found stays, or empties the fields that depend on it: its list opens for no such text. */
export const partRefer = withMembers(portalRefer, () => ({ opensForUnknown: false }))
