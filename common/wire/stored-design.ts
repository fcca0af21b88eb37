/**
 * Two designers may have the same form open. Every load of a design tells its `stamp`. Whoever sends that back with
 * the save is refused when somebody else has saved in between, and reads in `changed` who it was. After asking "覆盖？"
 * the designer page saves again with `changed.stamp`; an accepted save answers the stamp for the next one. A save
 * without a stamp writes in any case.
 */

/** `vue_getdesignmodel`: both texts are "" for a form that nobody has saved yet. */
export interface DesignReply {
  bsuc: boolean
  msg: string
  /** Of a portal part (`vue_getdesignmodelpart`) the design's text itself. In place of either stands "forbidden". */
  result: { formcontrols: string; btnstatus: string } | string
  /** Sent to designers alone, as is `holder`. */
  stamp?: string
  /** Sent to designers: "form", "data" (a portal page), "screen" or "part". */
  kind?: string
  /** The name of another designer who is working on the form (`sysrun_editform`): saves are refused meanwhile. */
  holder?: string
}

/** `vue_savedesignmodel` and `vue_savedesignmodelpart`, which take `stamp` beside its other fields. */
export interface DesignSaveReply {
  bsuc: boolean
  msg: string
  /** Of what has just been saved. */
  stamp?: string
  /** Why the save was refused: somebody else has saved since the stamp that was sent. */
  changed?: { stamp: string; person: string; time: string }
  /** Why the save was refused: this person holds the form. */
  holder?: string
  /** Why the save was refused: nobody is signed in any more. */
  nosession?: boolean
}
