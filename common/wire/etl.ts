import type { ProcessTrial } from '../etl/process'
import type { OpReply } from '../reply'
import type { StampedReply } from './stamp'

/** A data process, or a task flow that chains such processes. */
export interface StoredProcess {
  cprocode?: string
  cproname?: string
  /** What a task flow has in place of both. */
  cflowcode?: string
  cflowname?: string
  cmemo?: string
  /** Text of its graph. */
  cdata?: string
  /** Text of `ProcessParameter[]`. */
  cparalist?: string
}

/** With 1 as `result1` where there is something to publish. */
export interface ProcessReply extends StampedReply<StoredProcess | null> {
  /** Code, name and description count their own saves. */
  headerstamp?: string
}

export interface ListedProcess {
  id: string
  cproname: string
}

/** A database that processes can read from. */
export interface Connection {
  cdscode: string
  cdsname: string
  /** They can't write to it. */
  breadonly?: unknown
}

export interface TrialReply extends OpReply {
  DcProcessMeta?: ProcessTrial
}
