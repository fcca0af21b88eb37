import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

/** The approval card where a designer wants it. */
export const flowaprrove = defineControl({
  type: 'flowaprrove',
  component: lazilyPlaced(
    () => import('@/components/widgets/zolvaapprove/TaskCard.vue'),
    ({ form }) => (form.isapproving ? { host: form } : undefined),
  ),
})
