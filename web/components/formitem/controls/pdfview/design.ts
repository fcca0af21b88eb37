import { defineDesign } from '@/components/designer/core/control-design'

export const pdfview = defineDesign({
  type: 'pdfview',
  defaults: {
    type: 'pdfview',
    title: 'PDF查看',
    icon: 'icon iconfont el-icon-reading',
    name: '',
    visible: true,
    display: 'block',
    height: '200px',
    width: '100%',
    url: '',
    options: {
      labelcolor: '',
      labelfontsize: '14',
      defaultValue: false,
      locked: false,
      required: false,
      disabled: false,
    },
  },
})
