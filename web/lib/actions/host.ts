import type { ControlDescriptor } from '@common/design'
import type { LoadRules } from '../request/latest-by-name'

/** A data set that is asked at an address, inside or outside the platform server. */
export interface AjaxDataSet {
  name: string
  /** Used when the caller gives no parameters. */
  params?: unknown
  method: string
  /** An address, or the code of a data source when it holds no "/". */
  url: string
  /** Replaces `url` on "core" servers. */
  url1?: string
  /** When set, the server calls the web interface that the parameters describe. */
  reqtype?: string
  /** Makes the data of the reply `obj`. */
  script?: string
}

/** What the data sets of a host do otherwise than those of a form. */
export interface DataRules extends LoadRules {
  /** The server learns when a timer asks for user-defined data. */
  tellsTimers?: boolean
  /** Stands before the server's reason when it refuses user-defined data. */
  refusal?: string
  /** The page itself shows these and asks again: no message tells each time that a timer finds no server. */
  showsFaults?: boolean
  /** The name by which controls know a data set, where it isn't its code. */
  sourceOf?(code: string): string
  /** The parameters that a query is sent, with what stands in the filters. */
  withFilters?(params: unknown): unknown
  /**
   * Before other rows take the place of those in which somebody has entered something that is stored nowhere: whether they
   * may. Nothing where there is nothing to ask.
   */
  leaveRows?(code: string, isTimed: boolean): Promise<boolean> | undefined
}

/** What the data-set actions know of a host. */
export interface DataHost {
  dataRules?: DataRules
  /** Ends with the host's page. */
  scope?: { active: boolean }
  formid: string
  ajaxinfo: Record<string, AjaxDataSet>
  /** The parameters used last, by data set. */
  filterpara: Record<string, unknown>
  /** The data, by data set. */
  remotedata: Record<string, unknown>
  /** Which page of a data set is shown, by its code; lists keep their filter here. */
  remotefilter?: Record<string, unknown>
  gridControls: readonly ControlDescriptor[]
}

export interface PanelHost {
  findControl(name: string): ControlDescriptor | null | undefined
  /** Which drawers are open: "v_" and the container's name. */
  drawvisibles: Record<string, unknown>
  timerrefs: Record<string, unknown>
}
