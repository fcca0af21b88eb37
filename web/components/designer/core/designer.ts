import type { ControlDescriptor, FormDesign, FormSettings, TableDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { useHost, type Host } from '@/components/host'
import type { ButtonStates } from './button-states'
import type { ControlClipboard } from './clipboard'
import type { DataSource } from './data-source'
import type { DesignerKind } from './kind'
import type { History } from './history'
import type { DesignStore } from './store'

/** The object behind an open designer: a host that owns a design and no record. Canvas, tree and panel find it by `useDesigner`. */
export interface Designer extends Host, DesignerMembers, DesignStore, ButtonStates, ControlClipboard {
  btnstatus: ButtonStates['btnstatus']
  loadFault: string
}

export interface DesignerMembers {
  readonly kind: DesignerKind
  isTreeRoot: true
  controls: FormDesign
  /**
   * What the panel shows: a control or the settings of the whole form. When the control leaves the design, alone or with
   * what holds it, what it stood in is selected.
   */
  selected: ControlDescriptor | FormSettings | null
  doSelect(descriptor: ControlDescriptor | FormSettings | null): void
  /** Selects the settings of the whole form. */
  selForm(): void
  /** Gives what hands all that goes by a control's name on to the name that it gets: other settings, a button's states. */
  followName(control: ControlDescriptor): (name: unknown) => void
  /** Takes a control out of the list that holds it. */
  removeControl(control: ControlDescriptor, list: ControlDescriptor[]): void
  /** Something was changed by the user and is not stored yet. */
  isUnsaved: boolean
  /** Says so. Whoever writes into the design for the user calls it; completing a descriptor is no change. */
  touch(isLate?: boolean): void
  readonly steps: History<string>
  /** The data sets as the data model panel has them, once they have come. */
  datasource: readonly DataModelEntry[] | undefined
  setDataList(entries: readonly DataModelEntry[]): void
  /** Has the data model panel read them again, and gives whether another designer has changed them. */
  readDataSets(): Promise<boolean>
  /** What controls can be bound to. */
  readonly DataSource: readonly DataSource[]
  /** The grids, and the cards with rows. */
  readonly gridControls: TableDescriptor[]
  readonly viewsControl: readonly ControlDescriptor[]
}

/** For everything that only stands in a designer. */
export function useDesigner(): Designer {
  const host = useHost()
  if (!host || !('isTreeRoot' in host)) throw new Error('This part needs a designer around it')
  return host as Designer
}
