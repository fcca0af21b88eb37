import { withMembers } from '../../variant'
import { cascader } from '.'

/** On big screens its choices can always be searched. */
export const screenCascader = withMembers(cascader, () => ({ isSearched: true }))
