import { defineDesign } from '@/components/designer/core/control-design'

export const tag = defineDesign({
  type: 'tag',
  defaults: {
    type: 'tag',
    title: '标签',
    icon: 'icon iconfont qelu-common-zitiyanse',
    name: '',
    visible: true,
    display: 'inline-block',
    field: '',
    isbind: false,
    options: {
      tagtype: '',
      closable: false,
      hit: false,
      color: '',
      effect: 'light',
      locked: false,
      customClass: '',
    },
  },
})
