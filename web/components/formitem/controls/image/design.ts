import { defineDesign } from '@/components/designer/core/control-design'

export const image = defineDesign({
  type: 'image',
  defaults: {
    type: 'image',
    title: '图片',
    icon: 'icon iconfont qelu-common-tupian1',
    name: '',
    visible: true,
    field: '',
    options: {
      width: '100px',
      height: '100px',
      datasource: '',
      field: '',
      labelfield: '',
      margin: '10px',
      position: 'top',
      fontsize: '14px',
      fontcolor: '',
    },
  },
})
