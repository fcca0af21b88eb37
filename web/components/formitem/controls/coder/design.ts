import { defineDesign } from '@/components/designer/core/control-design'

export const coder = defineDesign({
  type: 'coder',
  defaults: {
    type: 'coder',
    title: '代码编写',
    icon: 'icon iconfont el-icon-tickets',
    name: '',
    visible: true,
    width: '100%',
    height: '300px',
    display: 'block',
    lang: 'javascript',
    theme: 'vs-dark',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '', required: false },
  },
  preview: { labelled: true },
})
