import { defineDesign } from '@/components/designer/core/control-design'

export const login = defineDesign({
  type: 'login',
  defaults: {
    type: 'login',
    title: '登录组件',
    icon: 'icon iconfont qelu-common-hezuohuobanmiyueguanli',
    name: '',
    visible: true,
    cols: [],
    options: {},
  },
})
