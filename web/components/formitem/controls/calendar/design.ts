import { defineDesign } from '@/components/designer/core/control-design'

export const calendar = defineDesign({
  type: 'calendar',
  defaults: {
    type: 'calendar',
    title: '日历',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    expanded: true,
    options: {},
    usercssname: '',
    datasource: '',
    displayeventtime: false,
    defview: 'dayGridMonth',
    areafields: [],
    defaultValue: '',
    cols: [],
  },
})
