/*
 * Gives a host three computed lists: its grids, and the walked controls whose type begins with
 * "data" or with "chart".
 */
import { computed } from 'vue'
import { walkControls, type ControlDescriptor, type TableDescriptor } from '@common/design'
import type { HostFeature } from '../host'

export interface PortalWalks {
  /** Another name of `gridControls`. */
  readonly tableControls: TableDescriptor[]
  readonly dataControls: ControlDescriptor[]
  readonly chartControls: ControlDescriptor[]
}

export const portalWalks: HostFeature<PortalWalks> = (host) => {
  // A control without a type is left out, since `type?.startsWith` yields undefined for it.
  const named = (prefix: string) =>
    computed(() => [...walkControls(host.controls.list)].filter(({ type }) => type?.startsWith(prefix)))
  return {
    tableControls: computed(() => host.gridControls),
    dataControls: named('data'),
    chartControls: named('chart'),
  }
}
