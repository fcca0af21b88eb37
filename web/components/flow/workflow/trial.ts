import { ref, shallowRef } from 'vue'
import type { ApprovalFlow, FlowTrial } from '@common/flow/approval'
import { noWay, wayOf } from '@common/flow/way'

/** The last try of a flow, whose way stands on the canvas until it is cleared. */
export function useTrial(flow: () => ApprovalFlow) {
  const last = shallowRef<FlowTrial>({ flowdetail: [], passed: false })
  const way = shallowRef(noWay)
  const isShown = ref(false)
  return {
    last,
    way,
    isShown,
    show(trial: FlowTrial): void {
      last.value = trial
      way.value = wayOf(flow(), trial.flowdetail)
      isShown.value = true
    },
    clear(): void {
      way.value = noWay
      isShown.value = false
    },
  }
}
