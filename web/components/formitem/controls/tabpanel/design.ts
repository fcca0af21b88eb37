import { defineDesign } from '@/components/designer/core/control-design'

export const tabpanel = defineDesign({
  type: 'tabpanel',
  defaults: {
    type: 'tabpanel',
    title: '多页签',
    icon: 'icon iconfont qelu-common-xinwenzixun-xianxing',
    name: '',
    visible: true,
    bgcolor: '#ffffff',
    tabtype: 'card',
    tabPosition: 'top',
    bodystyle: '',
    value: 'pan_1',
    margin: '',
    padding: '0 20px',
    cols: [{ label: '标签1', name: 'pan_1', visible: true, items: [] }],
  },
})
