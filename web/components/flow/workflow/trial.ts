import { ref, shallowRef } from 'vue'
import type { ApprovalFlow, FlowDetail } from '@common/flow/approval'
import { noWay, wayOf } from '@common/flow/way'

export interface Trial {
  flowdetail: FlowDetail[]
  passed: boolean
}

/** The last try of a flow, whose way stands on the canvas until it is cleared. */
export function useTrial(flow: () => ApprovalFlow) {
  const last = shallowRef<Trial>({ flowdetail: [], passed: false })
  const way = shallowRef(noWay)
  const isShown = ref(false)
  return {
    last,
    way,
    isShown,
    show(trial: Trial): void {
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
