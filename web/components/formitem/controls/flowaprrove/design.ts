/*
 * Describes the approval card to the designer with starting values and no panel rows; the preview
 * draws the card itself with an empty approveset and bdev on.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { ApprovalCard } from '@/components/widgets/zolvaapprove'
import { placed } from '../placed'

export const flowaprrove = defineDesign({
  type: 'flowaprrove',
  defaults: {
    title: '审批组件',
    icon: 'icon iconfont qelu-common-icon_wangye',
    titlefield: 'title',
    valuefield: 'code',
    iconbtns: [],
    clickevent: '',
    topcolor: '',
    options: {},
  },
  /** The card as it waits for a task. */
  preview: { still: true, component: placed(ApprovalCard, () => ({ approveset: {}, bdev: true })) },
})
