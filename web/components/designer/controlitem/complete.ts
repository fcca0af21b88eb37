import { watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { identityOf } from '@/lib/identity'

/** What a control lacks when it appears on the canvas. Completing it is no change of the design. */
export function completeOnCanvas(config: ControlDescriptor): void {
  if (config.type === 'label') (config.options ??= {}).enumarr ??= []
  if (config.type === 'chart-gauge') (config.options ??= {}).rangecolor ??= []
  if (config.type === 'cardblock') config.colors ??= []
  if (config.type === 'table') {
    // A dragged border finds its column by the number.
    watch(
      () => (config.cols ?? []).map(identityOf).join(),
      () => config.cols?.forEach((column, place) => (column.index = place + 1)),
      { immediate: true },
    )
  }
}
