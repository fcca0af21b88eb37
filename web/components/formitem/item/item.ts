import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { ValueForm } from '@/lib/read-value'
import type { Library } from '@/lib/scripts/library'
import type { ControlDefinition } from '../control'
import type { Host, Row } from '@/components/host'
import type { BindingName } from './bindings'

export { isBlank } from '@common/blank'
export { isOn } from '@common/design'
export { textOf } from '@/lib/format/text'

/** What an item is given. Containers hand everything but the descriptor on to their children. */
export interface ItemProps {
  config: ControlDescriptor
  /** The record that is edited: the host's, or the row of a data-bound card. */
  formdata?: Row
  /** The values of filter inputs. */
  filterdata?: Row
  /** The rows of data sets by their code. */
  remotedata?: Row
  /** The form is locked for the controls that an item embeds; its own rule asks the host. */
  formlock?: unknown
  /** The data-bound card whose row this is. */
  parentrow?: string
  dialog?: unknown
  /** True in the bar that a phone keeps in view. */
  fixedshow?: unknown
  /** True on a designer's canvas: widgets show examples and run nothing. */
  bdev?: boolean
}

export interface Choice {
  value: unknown
  label: string
  disabled?: boolean
}

/**
 * One control of a form: what its scripts run as and what its component draws. A plain reactive object; everything but
 * its state lies in the shared prototype, with the script library behind it.
 */
export interface FormItem
  extends
    Readonly<ItemProps>,
    ItemState,
    ItemValues,
    ItemAccess,
    ItemLists,
    ItemLook,
    ItemChange,
    ItemCursor,
    ItemLibrary {}

type ItemLibrary = Omit<Library, 'getLoginInfo' | 'loadUserDefDataAnsyc' | 'getTimer' | 'showPanel'>

export interface ItemState {
  /** What the item was given; it changes with its parent. */
  readonly given: Readonly<ItemProps>
  readonly form: Host
  readonly parent: Host
  /** The portal part that it stands in. */
  readonly part: Host | null
  readonly control: ControlDefinition
  /** The id of its input in the page. */
  readonly id: string
  /** Inside a card: the row. */
  currentitem: Row
  /** Rows that the remote search of a select found. */
  searchoptions: Row[]
  /** They are on their way. */
  isSearching: boolean
  /** The guard of each button: "1" for a moment after a click. */
  btnstate: Record<string, string>
  /** Its scripts are there. */
  progressVisible: boolean
}

/** The value under the name that belongs to its kind, and as `value` for whatever control it is. */
export interface ItemValues extends Record<BindingName, unknown> {
  value: unknown
  readonly filtering: boolean
  /** The record that the value stands in. */
  readonly target: Row
  /** What a control shows that has no field. */
  readonly unbound: unknown
  /** Decimals of a number. */
  readonly zolva_precision: unknown
  /** How an entered value is read and held to limits. Without it the field takes what its control gives. */
  readonly valueForm: ValueForm | undefined
}

export interface ItemAccess {
  readonly isReadOnly: boolean
  readonly disabled: boolean
  /** The user may change the value now. */
  readonly isOpen: boolean
  readonly required: boolean
  /** What is wrong with the value. */
  readonly fault: string
  readonly ismobile: boolean
  /** It stands on a big screen. */
  readonly isScreen: boolean
  readonly mobilehidden: boolean
  visible_formula(): unknown
  /** An option hides the frame of a field, or the box of a card, and leaves its place empty. */
  readonly isFrameShown: boolean
  /** The approver's step hides its field, also where that stands in no frame: in a label, say, or as an attachment. */
  readonly isWithheld: boolean
  readonly isShown: boolean
  /** The controls that it hides: itself, or some inside it. */
  readonly hiddenControls: readonly ControlDescriptor[]
  /**
   * The descriptor to draw for a child: inside cards a script may change a copy of it. The card itself names the row.
   */
  cardDataBind(child: ControlDescriptor, card?: string, row?: Row): ControlDescriptor
}

export interface ItemLists {
  /** Rows of the data set, or of the record's field, that the control lists. */
  readonly itemdata: Row[]
  readonly groupItems: Choice[]
  readonly transferdata: { key: unknown; label: unknown; disabled: boolean }[]
  /** What a select or a group offers, wherever it comes from. */
  readonly choices: Choice[]
  /** Loads the data set again that the control lists, where it did not come. */
  readonly reload: (() => void) | undefined
  selectSearch(query: string): Promise<void>
}

export interface ItemLook {
  readonly labelfontsize: string
  readonly labelfontweight: string
  readonly labelcolor: string
  readonly memostyle: string
  readonly memocolor: string
  readonly timeFormat: string
  readonly formitemclass: string
  readonly userClass: string
  readonly spanStyle: CSSProperties
  /** Of the labelled frame in it. */
  readonly frameStyle: CSSProperties
}

export interface ItemChange {
  valueChanged(value: unknown): Promise<void>
  /** Stores what is still being typed. */
  write(value: unknown): void
  /** The way of every value that the user has entered: it is read, stored and told to the form. `corrected` is the text that a typed one began with. */
  change(entered: unknown, corrected?: string): void
  /** The user has entered what stood there: answers that come late leave it. */
  keepEntered(): void
  /** The user has left the control: its rule is applied. */
  leave(): void
  /** The user has entered the input. */
  enter(event: Event): void
  /** Enter in the input: on to the next one, or, in a filter, load the list, but on big screens. */
  keyEnter(): void
  keyEnterEvent(): void
  /** Loads the lists that a filter's field names. */
  autoListFilter(field: string): void
  /** What was entered in a filter counts at once. Lists of big screens have scripts for it. */
  loadFiltered(): Promise<void>
  labelClick(): void
  /** Runs a button, link or linked label. */
  btnclick(button: ControlDescriptor): Promise<void>
}

export interface ItemCursor {
  /** Leads the user to what keeps the record from being saved, or on to where they write next. */
  takeCursor(stopsSave: boolean): void
}

/** Methods made of the design's scripts are found by their names. */
export function methodOf(owner: object, name: string): ((...args: unknown[]) => unknown) | undefined {
  const method: unknown = Reflect.get(owner, name)
  return typeof method === 'function' ? (...args) => Reflect.apply(method, owner, args) as unknown : undefined
}

export function optionsOf(config: ControlDescriptor): Record<string, unknown> {
  return config.options ?? {}
}
