import { isOn } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { withMembers } from '../../variant'
import { tabpanel } from '.'
import { tabMembers } from './members'

/** On portal pages every tab is built anew at its first showing. */
export const portalTabs = withMembers(
  { ...tabpanel, box: ({ autoheight }) => (isOn(autoheight) ? { height: '100%' } : undefined) },
  (item) => ({
    tabClick: tabMembers(item, () => true).tabClick,
    get panePadding() {
      return withUnit(item.config.padding) || '0 10px'
    },
  }),
)
