import { defineDesign } from '@/components/designer/core/control-design'

export const esign = defineDesign({
  type: 'esign',
  defaults: {
    type: 'esign',
    title: '签名',
    icon: 'icon iconfont el-icon-tickets',
    name: '',
    visible: true,
    signwidth: '800',
    signheight: '600',
    btntype: 'primary',
    btnsize: 'small',
    display: 'block',
    size: '',
    field: '',
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
  },
})
