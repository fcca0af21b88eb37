import type { Component } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { EventScript } from '@/lib/scripts/events'
import type { Widget } from './widget'

/** The registries of a host that widgets enter by their name. */
export type WidgetRegistry = 'calendar' | 'timerrefs' | 'treerefs' | 'videorefs'

/**
 * What a type of widget is. It stands in the type's folder among the controls and imports nothing but its events: the
 * rest comes with the first widget of its type.
 */
export interface WidgetEntry {
  type: string
  /** Draws the widget, which it gets as `widget`; adds to it by `addMembers` what scripts call. */
  view: () => Promise<{ default: Component }>
  /**
   * The setting with the data set's code. A set that stands in the record too, as the page of a grid, is taken from there
   * if `recordFirst` says so. Of a list that no grid shows come the first rows, or all for who `isWhole`.
   */
  rows?: {
    code: string
    recordFirst?: boolean
    isWhole?: boolean
    /** Its view says itself when they are old. */
    tellsAge?: boolean
    /** The fields whose values it draws: without them there is no picture. */
    values?(config: ControlDescriptor): readonly unknown[]
  }
  /** There is no widget before its rows exist, as with charts. */
  waitForRows?: boolean
  /** The pixels that are kept free for it until then, so that the page doesn't jump. */
  heightOf?(config: ControlDescriptor): number
  events?: readonly EventScript[]
  register?: WidgetRegistry
  /** Members of its view that scripts may call before that is there; the calls are made then. */
  calls?: readonly string[]
  /** What its settings lack, as whoever opens the page reads it, and its designer after the save. It runs no script then. */
  unset?(config: ControlDescriptor): string | undefined
  /** Says so in place of a box. */
  tellUnset?(text: string): void
  /**
   * Takes the place of the usual start: first the scripts, then the registry, then the container's mark. For widgets
   * with checks, or with another order.
   */
  start?(widget: Widget, steps: StartSteps): void
}

export interface StartSteps {
  /** Makes methods of the scripts. */
  compile(): void
  /** Enters the widget into its host's registry. */
  register(): void
  /** Tells the container of a big screen that there is something to measure. */
  mark(): void
}
