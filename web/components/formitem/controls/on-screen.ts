import { h } from 'vue'
import type { WidgetEntry } from '@/components/widgets/widget'

/** A widget of portal pages as big screens have it: its view is told by `onScreen`, and a card's row holds data sets too. */
export const onScreen = (entry: WidgetEntry): WidgetEntry => ({
  ...entry,
  ...(entry.rows && { rows: { ...entry.rows, from: ['formdata', 'remotedata'] } }),
  async view() {
    const { default: View } = await entry.view()
    return { default: (props: object) => h(View, { ...props, onScreen: true }) }
  },
})
