import type { OpReply } from '../reply'

/**
 * Two designers may have the same thing open: a form, a flow, a style sheet. Every load of it tells its `stamp`.
 * Whoever sends that back with the save is refused when somebody else has saved in between, and reads in `changed` who
 * it was. After asking "覆盖？" the page saves again with `changed.stamp`; an accepted save answers the stamp for the
 * next one. A save without a stamp writes in any case, and servers that count no saves give none.
 *
 * A page that got no answer doesn't know the stamp of its own save. Until the next answer its saves count as tries of
 * one and the same (`newid`, `attempt`), and by these the server knows what the page goes on from.
 */
export interface StampedReply<Result = unknown> extends OpReply<Result> {
  /** Of what has been loaded or saved. */
  stamp?: string
  /** Why the save was refused: somebody else has saved since the stamp that was sent. */
  changed?: LaterSave
}

/** The `person` where a start of the server has brought a design in step with the company's files. */
export const companyFiles = '公司文件'

export interface LaterSave {
  stamp?: string | undefined
  /** Both are empty when nobody knows. */
  person: string
  time: string
}

/** What a page sends along with the save. */
export interface Stamped {
  stamp?: string | undefined
}

/** Names something new, by which the server knows it when it comes again (`newTries`). */
export interface Tried {
  newid?: string
  attempt?: number
}
