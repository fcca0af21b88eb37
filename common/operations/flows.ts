import type { FieldRight, FlowTrial } from '../flow/approval'
import type { OpReply } from '../reply'
import type {
  ApprovalFlowReply,
  ApprovalReply,
  ApprovalStep,
  Department,
  FlowVersion,
  StepsReply,
  WayReply,
} from '../wire/approval'
import type { DoneQuestion, DoneReply, WorkReply } from '../wire/inbox'
import type { Stamped, StampedReply, Tried } from '../wire/stamp'
import { get, post, type Nothing } from './way'

interface Decision {
  /** Tasks with commas between, each as `taskText` writes it. */
  info: string
  /** "1" agrees, "0" rejects, "3" returns to a step that the approver picks, "2" returns to the step before. */
  ispass: string
  memo: string
  /** The content that the approver has seen. */
  zolva_timstamp?: unknown
  /** The number of the one task that is meant. */
  task?: string
  /** Codes of people who read of it. */
  notify?: string
  notifymemo?: string
}

interface Task {
  version: string
  nodeid: string
}

interface HandOver extends Task {
  /** Codes of people. */
  percode: string
  memo: string
  vo?: string
}

type Listed<Row> = OpReply<{ data?: Row[]; count?: number }>

export const flowOperations = {
  editflow: post<{ key: string }>(),
  saveflowmsg: post<
    Task & {
      veryoper: string
      key: string
      voucherno: string
      /** Encoded. */
      msg: string
      level: 'l' | 'm' | 'h'
    }
  >({ plain: true }),
  /** `keyid` comes from the page's address. */
  setmsgcardread: post<{ keyid: unknown }>(),
  sysrun_approveread: post<{ keys: string }>(),
  sysrun_backveryvoucher: post<Decision & { version: string }, ApprovalReply | string>(),
  /** Submits a record ("1" as `comtype`) or takes it back. With "1" as `flowtest` it is a try by `userid`: text of a `FlowTrial`. */
  sysrun_flowcommit: post<
    {
      comtype: string
      flowtest: string
      vo: string
      formid: string
      key: string
      urgent?: string
      zolva_timstamp?: unknown
      userid?: string
    },
    OpReply<string | FlowTrial | undefined>
  >(),
  sysrun_flowgetback: post<{ ver: string }>(),
  sysrun_flowholdup: get<Task>(),
  /** Some servers answer by text. */
  sysrun_flowvery: post<
    Decision & {
      /** What scripts say in place of `notifymemo`. */
      notifymeo?: string
      /** How often approvers had changed each record when the user saw it. */
      changes?: string
      /** The step to return to. */
      backnodeid?: string
      backgrade?: string
      /** Required fields that the form doesn't show, by their paths. */
      unasked?: string
      version?: string
      verytype?: string
      urgent?: string
      msgflag?: unknown
    },
    ApprovalReply | string
  >(),
  sysrun_getapprove: get<{ vo: string; version: string }, StepsReply>(),
  sysrun_getdeptreejson: get<Nothing, OpReply<Department[]>>(),
  /** "1" as `flowview`: the flow that the record is on, or that a new one takes. */
  sysrun_getflowdata: post<{ voucherno: string; flowview: string; key?: string }, ApprovalFlowReply>(),
  sysrun_getflowdetail: get<{ vo: string; key: string }, WayReply>(),
  sysrun_getflowlog: get<{ vo: string; version: string }, OpReply<ApprovalStep[]>>(),
  sysrun_getgroup: post<{ filter: string }, Listed<{ cgroupcode: string; cgroupname: string }>>(),
  sysrun_gethistoryflow: get<{ vo: string; key: string }, OpReply<FlowVersion[]>>(),
  sysrun_getmywork: post<
    { verytype: string; all: string; memo: string; pagesize: number; keys: string },
    WorkReply
  >(),
  sysrun_getpersonjson: get<
    { dep?: string; depcode?: string; cond?: string; page?: number; psize?: number },
    Listed<{ copercode: string; copername: string }>
  >(),
  sysrun_getposition: post<{ filter: string }, Listed<{ cposcode: string; cposname: string }>>(),
  sysrun_getvofields: post<{ voucherno: string }, FieldRight[]>(),
  sysrun_jwspdata: post<DoneQuestion, DoneReply>(),
  sysrun_pubflowdata: post<Stamped & { voucherno: string }, StampedReply<{ icount?: number | string }>>(),
  sysrun_saveflowcheck: post<
    HandOver & { cktype?: 'next' | 'pre' | 'cur'; verytype?: 'all' | 'one' | 'onebyone' }
  >(),
  sysrun_saveflowdata: post<Stamped & Tried & { data: string; voucherno: string }, StampedReply>(),
  /** `veryoper` is the approver who has left, where it is not the user's own task. */
  sysrun_saveflowredirect: post<HandOver & { veryoper?: string }>(),
  sysrun_tzdata: post<DoneQuestion, DoneReply>(),
  /** Audits a record, or takes that back ("0" as `vtype`). */
  sysrun_vouchervery: post<{ zolva_timstamp: unknown; vo: string; key: string; vtype: string }>(),
}
