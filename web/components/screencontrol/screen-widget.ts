import { onMounted, watch } from 'vue'
import { isEmptyText } from '@common/blank'
import { isOn } from '@common/design'
import { isUnanswered } from '@/lib/data-facts'
import type { Row } from '@/components/host'
import type { Widget, WidgetEntry } from '@/components/widgets/widget'
import { uuid } from '@/lib/format/keys'
import { alertBox } from '@/lib/messages'

export interface ScreenWidget extends Pick<WidgetEntry, 'type' | 'view' | 'waitForRows' | 'events'> {
  /** What is missing in its settings. Its user reads the first fault, and the widget runs no script. */
  faults?(widget: Widget): readonly (readonly [isFault: unknown, text: string])[]
  /** It compares or adds up all rows of a list. Others show the first ones. */
  isWhole?: boolean
}

/** A widget of big screens, which shows a data set of its screen or the row of the card around it. */
export function screenWidget({
  type,
  view,
  waitForRows,
  events,
  faults,
  isWhole,
}: ScreenWidget): WidgetEntry {
  return {
    type,
    view,
    waitForRows,
    events,
    rows: {
      code: 'datasource',
      ...(isWhole && { isWhole }),
      values: ({ valuefield, numfield }) => [valuefield ?? numfield],
    },
    start(widget, { compile, mark }) {
      const fault = faults?.(widget).find(([isFault]) => isFault)
      if (fault) return void alertBox(fault[1])
      compile()
      mark()
    },
  }
}

/** Whether the widget has neither a data set nor a card that gives it one. */
export const hasNoSource = ({ config }: Widget) =>
  !isOn(config.isbindparent) && isEmptyText(config.datasource)

/** What a widget draws: the rows of its data set, or the row of the card around it. Nothing before the data has come. */
export function dataOf({ config, rows, remotedata }: Widget): unknown {
  if (isOn(config.isbindparent)) return remotedata
  return isUnanswered(rows) ? undefined : rows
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
