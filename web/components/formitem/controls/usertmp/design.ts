import { defineDesign } from '@/components/designer/core/control-design'

export const usertmp = defineDesign({
  type: 'usertmp',
  defaults: {
    type: 'usertmp',
    title: '模板组件',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    name: '',
    visible: true,
    cols: [],
    options: {
      data: '',
      methods: [],
      created: { para: '', body: '' },
      mounted: { para: '', body: '' },
      temp: '<!-- 显示模板 -->',
    },
  },
})
