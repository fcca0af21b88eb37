import { defineControl } from '../../control'
import { tabPanelEvents } from './events'
import { shownTabs } from './look'
import { tabMembers } from './members'
import TabPanel from './TabPanel.vue'

export const tabpanel = defineControl({
  type: 'tabpanel',
  box: ({ autoheight }, isPhone) => (autoheight && !isPhone ? { height: '100%', width: '100%' } : undefined),
  component: TabPanel,
  members: (item) => tabMembers(item),
  hides({ config }) {
    const shown = shownTabs(config)
    return (config.cols ?? []).filter((tab) => !shown.includes(tab))
  },
  events: tabPanelEvents,
})
