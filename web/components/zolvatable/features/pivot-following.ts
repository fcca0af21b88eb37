import { reactive, ref, toRaw, watch } from 'vue'
import { areAsMade } from '../core/pivot'
import type { GridFeature } from '../grid'

/** Other grids, cards and scripts write into the lines that a pivoted grid shows. What its user has entered stays. */
export const pivotFollowing: GridFeature<object> = (grid) => {
  const isBehind = ref(false)

  function values(): unknown {
    const { pivotPlan: plan } = grid
    if (!plan) return undefined
    const fields = [...plan.identity, plan.pivot.field, ...plan.measures.map(({ field }) => field)]
    return grid.boundRows.map((line) => fields.map((field) => reactive(line)[field]))
  }

  // Of a new list the rows are made anew by themselves.
  watch([() => grid.boundRows, values], ([lines], [before]) => (isBehind.value ||= lines === before))
  watch(
    () => isBehind.value && !grid.editedCell,
    (isDue) => {
      if (!isDue) return
      isBehind.value = false
      if (grid.pivotResult && areAsMade(toRaw(grid.pivotResult))) grid.refreshPivot()
    },
  )
  return {}
}
