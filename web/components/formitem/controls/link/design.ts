import { defineDesign } from '@/components/designer/core/control-design'
import { buttonEvents, buttonRows } from '../button/design'
import LinkPreview from './LinkPreview.vue'

export const link = defineDesign({
  type: 'link',
  defaults: {
    type: 'link',
    title: '超链接',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    name: '',
    visible: true,
    text: '超链接',
    btntype: 'primary',
    size: 'small',
    margin: '',
    padding: '',
    disabled: false,
    clickevent: '',
  },
  preview: { component: LinkPreview },
  rows: { form: buttonRows },
  events: { form: buttonEvents },
})
