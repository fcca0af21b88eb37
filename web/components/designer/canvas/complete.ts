import { watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { uuid } from '@/lib/format/keys'
import { identityOf } from '@/lib/identity'
import type { DesignerName } from '../core/control-design'

/** What a control lacks when it appears on the canvas. Completing it is no change of the design. */
export function completeOnCanvas(config: ControlDescriptor, designer: DesignerName): void {
  const { type } = config
  if (type === 'chart-gauge') (config.options ??= {}).rangecolor ??= []
  if (designer === 'screen') completeOnScreen(config)
  else if (type === 'label') (config.options ??= {}).enumarr ??= []
  if (type === 'cardblock') config.colors ??= []
  if (type === 'table') {
    // A dragged border finds its column by the number.
    watch(
      () => (config.cols ?? []).map(identityOf).join(),
      () => config.cols?.forEach((column, place) => (column.index = place + 1)),
      { immediate: true },
    )
  }
}

function completeOnScreen(config: ControlDescriptor): void {
  if (config.type === 'chart-scatter') (config.options ??= {}).rangecolor ??= []
  if (config.type === 'border') config.borderpadding ??= '15px'
  // Asks frames to measure again.
  watch(
    () => config.padding,
    () => (config.flag = uuid()),
  )
}
