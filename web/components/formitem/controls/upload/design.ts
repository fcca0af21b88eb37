import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'

export const upload = defineDesign({
  type: 'upload',
  defaults: {
    type: 'upload',
    title: '附件',
    icon: 'icon iconfont qelu-RectangleCopy7',
    name: '',
    visible: true,
    display: '',
    voucherno: '',
    keyid: '',
    field: '',
    isfilter: false,
    options: controlOptions.upload,
  },
})
