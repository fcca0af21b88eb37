import { defineDesign } from '@/components/designer/core/control-design'
import FlowApprovalPreview from './FlowApprovalPreview.vue'

export const flowaprrove = defineDesign({
  type: 'flowaprrove',
  defaults: {
    type: 'flowaprrove',
    title: '审批组件',
    icon: 'icon iconfont qelu-common-icon_wangye',
    name: '',
    visible: true,
    titlefield: 'title',
    valuefield: 'code',
    iconbtns: [],
    clickevent: '',
    topcolor: '',
    options: {},
  },
  preview: { component: FlowApprovalPreview },
})
