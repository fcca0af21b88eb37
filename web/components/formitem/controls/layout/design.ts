import { defineDesign } from '@/components/designer/core/control-design'

export const layout = defineDesign({
  type: 'layout',
  defaults: {
    type: 'layout',
    title: '等分网格',
    icon: 'icon iconfont qelu-common-icon_yingyongguanli',
    visible: true,
    justify: '',
    align: 'middle',
    cols: [
      { span: 12, items: [] },
      { span: 12, items: [] },
    ],
  },
  preview: { frame: 'grid' },
})
