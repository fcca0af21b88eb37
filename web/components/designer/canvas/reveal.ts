import { shallowReactive, toRaw, watch, watchEffect, type Ref } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { pathTo } from '../core/tree'
import { useCanvas, type Canvas } from './canvas'

/** A control that is selected elsewhere may stand in a part that is closed here. */
export function revealSelected(
  { designer, elements, revealed }: Canvas,
  list: () => ControlDescriptor[],
): void {
  watch(
    () => designer.selected,
    (selected) => {
      if (!selected || selected === designer.controls.form || elements.get(toRaw(selected))?.offsetParent)
        return
      revealed.value = new WeakSet(pathTo(list(), selected).map(toRaw))
    },
    { flush: 'post' },
  )
}

/** For containers with closed parts: opens the one that is asked for. */
export function useRevealed(
  parts: Readonly<Ref<readonly ControlDescriptor[]>>,
  open: (part: ControlDescriptor) => void,
): void {
  const { revealed } = useCanvas()
  watch(
    revealed,
    (path) => {
      const part = parts.value.find((candidate) => path.has(toRaw(candidate)))
      if (part) open(part)
    },
    { immediate: true },
  )
}

/** The parts that were open once. They stay, since the library ends a drag when one of its lists goes. */
export function useDrawn(open: () => readonly ControlDescriptor[]): ReadonlySet<ControlDescriptor> {
  const drawn = shallowReactive(new Set<ControlDescriptor>())
  watchEffect(() => open().forEach((part) => drawn.add(toRaw(part))))
  return drawn
}
