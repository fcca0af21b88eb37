import type { OpReply } from '../reply'
import type { StampedReply } from './stamp'

/**
 * `vue_getdesignmodel`: both texts are "" for a form that nobody has saved yet. Of a portal part (`vue_getdesignmodelpart`) the
 * design's text itself is the result. In place of either stands "forbidden". The parameters are in `result1`.
 */
export interface DesignReply extends OpReply<{ formcontrols?: string; btnstatus?: string } | string | null> {
  /** Sent to designers alone, as is `holder`. */
  stamp?: string
  /** Sent to designers: "form", "data" (a portal page), "screen" or "part". */
  kind?: string
  /** The name of another designer who is working on the form (`sysrun_editform`): saves are refused meanwhile. */
  holder?: string
  /** The form is suspended, and the user has a part in records that were submitted there. */
  goeson?: boolean
}

/** `vue_savedesignmodel` and `vue_savedesignmodelpart`, which take `stamp` beside its other fields. */
export interface DesignSaveReply extends StampedReply {
  /** Why the save was refused: this person holds the form. */
  holder?: string
}

/** `sysrun_savedatacollection`: a data set's new code is in the stored design, too. */
export interface DataSetSaveReply extends StampedReply {
  design?: FollowedDesign | undefined
}

/** The stamps of a design before and after the server has changed names in it. */
export interface FollowedDesign {
  before: string
  stamp: string
}
