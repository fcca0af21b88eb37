import { defineDesign } from '@/components/designer/core/control-design'

export const affix = defineDesign({
  type: 'affix',
  defaults: {
    type: 'affix',
    title: '固钉',
    icon: 'icon iconfont qelu-common-suo',
    name: '',
    visible: true,
    shadow: 'never',
    pagesize: 50,
    display: '',
    cols: [],
    options: {},
  },
  preview: { frame: 'grid' },
})
