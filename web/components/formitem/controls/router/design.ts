import { defineDesign } from '@/components/designer/core/control-design'

export const router = defineDesign({
  type: 'router',
  defaults: {
    type: 'router',
    title: '路由',
    icon: 'icon iconfont qelu-common-fenxiang',
    name: '',
    displayitems: [],
    second: 10,
  },
})
