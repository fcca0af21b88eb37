import { h } from 'vue'
import type { WidgetEntry } from '@/components/widgets/widget'

/** A widget of portal pages as big screens have it: its view is told by `onScreen`. */
export const onScreen = (entry: WidgetEntry): WidgetEntry => ({
  ...entry,
  async view() {
    const { default: View } = await entry.view()
    return { default: (props: object) => h(View, { ...props, onScreen: true }) }
  },
})
