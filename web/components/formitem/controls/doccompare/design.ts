import { defineDesign } from '@/components/designer/core/control-design'

export const doccompare = defineDesign({
  type: 'doccompare',
  defaults: {
    type: 'doccompare',
    title: '文档比对',
    icon: 'icon el-icon-finished',
    name: '',
    visible: true,
    text: '文档比对',
    savedisable: true,
    disabled: false,
    width: '100%',
    height: '100%',
    margin: '',
    padding: '',
    clickevent: '',
  },
})
