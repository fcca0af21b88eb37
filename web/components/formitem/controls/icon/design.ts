import { defineDesign } from '@/components/designer/core/control-design'

export const icon = defineDesign({
  type: 'icon',
  defaults: {
    type: 'icon',
    title: '图标',
    icon: 'icon iconfont el-icon-view',
    name: '',
    visible: true,
    display: 'inline-block',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
    iconfield: '',
    showdetail: false,
  },
})
