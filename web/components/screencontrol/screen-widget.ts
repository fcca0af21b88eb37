import { onMounted, watch } from 'vue'
import { isEmptyText } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { isPlaceholder } from '@/lib/data-facts'
import type { Row } from '@/components/host'
import type { Widget, WidgetEntry } from '@/components/widgets/widget'
import { uuid } from '@/lib/format/keys'

export interface ScreenWidget extends Pick<
  WidgetEntry,
  'type' | 'view' | 'waitForRows' | 'events' | 'start'
> {
  /** What is missing in its settings: the first fault counts. */
  faults?(config: ControlDescriptor): readonly (readonly [isFault: unknown, text: string])[]
  /** It compares or adds up all rows of a list. Others show the first ones. */
  isWhole?: boolean
}

/** A widget of big screens, which shows a data set of its screen or the row of the card around it. */
export const screenWidget = ({ faults, isWhole, ...entry }: ScreenWidget): WidgetEntry => ({
  ...entry,
  rows: {
    code: 'datasource',
    ...(isWhole && { isWhole }),
    values: ({ valuefield, numfield }) => [valuefield ?? numfield],
  },
  unset: (config) => faults?.(config).find(([isFault]) => isFault)?.[1],
})

/** Whether the widget has neither a data set nor a card that gives it one. */
export const hasNoSource = ({ isbindparent, datasource }: ControlDescriptor) =>
  !isOn(isbindparent) && isEmptyText(datasource)

/** What a widget draws: the rows of its data set, or the row of the card around it. Nothing before the data has come. */
export function dataOf({ config, rows, remotedata }: Widget): unknown {
  if (isOn(config.isbindparent)) return remotedata
  return isPlaceholder(rows) ? undefined : rows
}

/** Of data that may be a list, its first row. */
export const firstRow = (data: unknown) => (Array.isArray(data) ? data[0] : data) as Row | undefined

/** Marks the widget for the screen's refreshes, with its first drawing on a canvas too: saved designs carry the mark. */
export function markAsData({ config }: Widget): void {
  onMounted(() => {
    config.scflag ??= true
  })
}

/** Tells the border around a widget to measure again whenever the widget draws something else. */
export function tellBorder(widget: Widget, drawn: () => unknown): void {
  watch(
    drawn,
    () => {
      if (widget.container) widget.container.flag = uuid()
    },
    { flush: 'post' },
  )
}
