import { defineDesign } from '@/components/designer/core/control-design'

export const qrcode = defineDesign({
  type: 'qrcode',
  defaults: {
    type: 'qrcode',
    title: '二维码',
    icon: 'icon iconfont qelu-common-erweima',
    name: '',
    visible: true,
    display: 'inline-block',
    field: '',
    options: { fontsize: 12, itemwidth: 80, itemheight: 80, span: 6, size: 200 },
  },
  preview: { labelled: true },
})
