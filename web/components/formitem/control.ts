import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { Host, Row } from '@/components/host'
import { takesRows } from '@/components/host/record/offered'
import type { Tone } from '@/lib/messages'
import type { EventScript } from '@/lib/scripts/events'
import type { BoundValue } from './item/bindings'
import type { FormItem } from './item/item'

/** A component that draws an item. */
export interface ControlComponent {
  new (...given: never[]): { $props: { item: FormItem } }
  /** Brings its code, when it is made with `lazily`. */
  preload?(): Promise<unknown>
}

/** One type of control. A new one is a folder in `controls` and a line in `controls/index.ts`. */
export interface ControlDefinition {
  type: string
  /** Stands in the labelled field frame; `group` when several elements share the label. */
  framed?: boolean | 'group'
  /** A short text or button, which stands in the middle of a row that has a height. */
  oneLine?: boolean
  /** Takes the form's control size, as everything framed does. Containers don't: a grid in them has its own. */
  sized?: boolean
  /** Its size says nothing of what it shows: a border around it needn't measure again. */
  keepsSize?: boolean
  /** On big screens it is as wide as what it holds. All else takes the width that there is, and has none of its own. */
  fitsContent?: boolean
  value?: BoundValue
  /** The scripts of its descriptors. */
  events?: readonly EventScript[]
  /** What its settings lack, as the user reads it; its scripts are left out then. */
  lacks?(config: ControlDescriptor): { text: string; tone: Tone } | undefined
  /** The same of a control that tells its user by itself. */
  unset?(config: ControlDescriptor): string | undefined
  /** The scripts of the entries in its `cols`, where these are no controls of their own. */
  entryEvents?: readonly EventScript[]
  /** Draws the item, which it gets as `item`. Children are drawn by its slot `items`. */
  component?: ControlComponent
  /** Asks for what one of them needs beside its code, as soon as the design is read. */
  preload?(config: ControlDescriptor, host: Host): Promise<unknown>
  /** Runs while the item is set up, whether the component's code is there or not. */
  created?(item: FormItem): void
  /** Members that only items of this type have; they may replace common ones. */
  members?(item: FormItem): object
  /** A line in place of a box, in a phone's form style. */
  underlined?: boolean
  /** It draws the data set that its settings name, so that people take what stands there for the answer. */
  showsRows?(config: ControlDescriptor): boolean
  /** The fields of that data set without which there is nothing to see. */
  neededFields?(config: ControlDescriptor): readonly unknown[]
  /** Of a list it draws all rows. Others show the first ones, as a list of news does. */
  drawsAll?: boolean
  /** The controls in it that it doesn't show, whatever its user opens. */
  hides?(item: FormItem): readonly ControlDescriptor[]
  /** What its outer box has other than that of any control; an empty text takes a property away. */
  box?(config: ControlDescriptor, isPhone: boolean): CSSProperties | undefined
}

/** Whether it would mislead with the first rows of a list: it compares them, or offers them as choices. */
export function needsAllRows({ drawsAll }: ControlDefinition, config: ControlDescriptor): boolean {
  return Boolean(drawsAll) || takesRows(config)
}

export function defineControl(definition: ControlDefinition): ControlDefinition {
  return definition
}

/** What a container hands to its slot `items`, which draws the children. */
export interface ItemSlots {
  items(children: {
    list?: readonly ControlDescriptor[]
    /** In a data-bound card: the row that the children edit, and the card's name. */
    row?: Row
    card?: string
    /** Children are as wide as their design says. */
    ownWidths?: boolean
    /** Children find the row where data sets are otherwise, as widgets of big screens expect it. */
    rowIsData?: boolean
  }): unknown
}
