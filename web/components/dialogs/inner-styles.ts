import { defineComponent, onActivated, onDeactivated, ref, watch, type PropType } from 'vue'
import { useScopedStyles } from '@/lib/page/scoped-styles'
import { overlayAround } from './overlay-around'

/** Milliseconds in which a closing dialog can still be seen. */
const closingTime = 1000

/** Style sheets of a design in a dialog, or inside another one. */
export default defineComponent({
  props: {
    sheets: { type: Array as PropType<readonly unknown[]>, required: true },
    design: { type: String, required: true },
  },
  setup(props) {
    const overlay = overlayAround()
    const isKeptAway = ref(false)
    onActivated(() => (isKeptAway.value = false))
    onDeactivated(() => (isKeptAway.value = true))

    /** Animations and fonts have names that hold for the whole page, so they go while nobody sees the design. */
    const rest = ref(false)
    watch(
      () => !isKeptAway.value && (overlay?.isOpen() ?? true),
      (isShown, _before, onCleanup) => {
        if (isShown) return void (rest.value = false)
        const closing = setTimeout(() => (rest.value = true), closingTime)
        onCleanup(() => clearTimeout(closing))
      },
    )

    useScopedStyles(() => (rest.value ? [] : props.sheets), {
      within: `[data-designs~="${props.design}"]`,
      page: `.page-frame[data-designs="${props.design}"]`,
    })
    return () => null
  },
})
