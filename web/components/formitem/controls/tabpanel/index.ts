import { defineControl } from '../../control'
import TabPanel from './TabPanel.vue'

export const tabpanel = defineControl({
  type: 'tabpanel',
  box: ({ autoheight }, isPhone) => (autoheight && !isPhone ? { height: '100%', width: '100%' } : undefined),
  component: TabPanel,
  events: [
    {
      key: 'clickevent',
      method: 'tab_{key}_click',
      params: ['tab'],
      async: true,
      fault: '挂载多页签[{name}]tab点击事件出错:',
    },
  ],
})
