import { defineControl } from '../../control'
import { tabPanelEvents } from './events'
import { tabMembers } from './members'
import TabPanel from './TabPanel.vue'

export const tabpanel = defineControl({
  type: 'tabpanel',
  box: ({ autoheight }, isPhone) => (autoheight && !isPhone ? { height: '100%', width: '100%' } : undefined),
  component: TabPanel,
  members: (item) => tabMembers(item),
  events: tabPanelEvents,
})
