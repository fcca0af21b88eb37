import type { OpReply } from '../reply'
import type { FilterSet, SolutionChoice, SolutionEntry } from '../wire/filter-solution'
import type { Draft, FieldChoice, FormDataReply, PortalPart } from '../wire/form'
import type { RecordData, RecordReply } from '../wire/record'
import type { Stamped, StampedReply, Tried } from '../wire/stamp'
import type { DesignReply, DesignSaveReply } from '../wire/stored-design'
import type { StoredComponent } from '../wire/user-component'
import { get, post, type Nothing } from './way'

interface GridPlace {
  gridkey: string
  formid: string
}

interface SentDesign extends Stamped, Tried {
  formid: string
  /** Text of a `FormDesign`. */
  formctl: string
}

/** Text of what the form's parameters hold that restrict its records. */
interface Limited {
  limitvalues?: string
}

export const formOperations = {
  clearuserdefcolumndata: post<GridPlace>({ typeid: false }),
  docompute: post<{ code: string }>({ plain: true }),
  exreflection: post<{ assembly: string; classname: string; method: string; para: string }>({
    calledBy: 'reflection',
  }),
  /** The columns as they were saved, or their text. */
  getuserdefcolumndata: post<GridPlace, unknown>({ typeid: false }),
  getuserdeffilter: post<GridPlace, FilterSet[] | null>({ typeid: false }),
  savetemp: post<{ data: string }>(),
  /** Of the columns the width of the one that is `resized`, or all when that is empty. */
  saveuserdefcolumndata: post<GridPlace & { data: string; resized: string }>({ typeid: false }),
  saveuserdeffilter: post<GridPlace & { data: string }>({ typeid: false }),
  sysrun_commitform: post<{ formid: string }>(),
  sysrun_copyform: post<Tried & { formid: string; newformname: string }, OpReply<string>>(),
  /** `bodyf` is the text of the reference columns that are wanted, by body. */
  sysrun_copyvouher: post<{ vo: string; key: string; bodyf: string }, OpReply<{ data?: RecordData }>>({
    typeid: false,
  }),
  /** Answers those that are left. */
  sysrun_deletetempdata: post<{ keyid: string }, OpReply<Draft[]>>(),
  sysrun_deletevo: post<{ zolva_timstamp?: unknown; vo: string; key: string }>(),
  sysrun_delfiltersolution: post<{ key: string }>(),
  sysrun_editform: post<{ formid: string }>(),
  sysrun_formdata: get<{ gkeys?: string; formid: string; srvtype?: string }, FormDataReply>({
    typeid: false,
  }),
  /** The text alone, unless the stamp is asked for. */
  sysrun_getcss: post<{ stamp?: '1' }, StampedReply<string> | string>(),
  sysrun_getfiltersolution: post<GridPlace, OpReply<SolutionEntry[]>>(),
  sysrun_getfiltersolution1: post<GridPlace, OpReply<SolutionChoice[]>>(),
  /** `cdata` is the text of a `FilterSolution`. */
  sysrun_getfiltersolutionbykey: post<{ key: string }, OpReply<{ cdata: string }[]>>(),
  sysrun_getheadhiddenfield: post<
    { formid: string; gridname: string },
    OpReply<Record<string, boolean> | string>
  >(),
  sysrun_getportalpart: get<Nothing, OpReply<PortalPart[]>>({ typeid: false }),
  sysrun_getusertmp: get<{ key: string }, StampedReply<StoredComponent | null>>(),
  sysrun_getusertmplist: get<Nothing, OpReply<StoredComponent[]>>(),
  /** "1" as `held`: all that the field can hold, and not the choices of its model alone. Some servers answer by text. */
  sysrun_getvofieldenum: post<
    { vo: string; field: string; table?: string; held?: string },
    FieldChoice[] | string
  >({ typeid: false }),
  sysrun_loadtempdata: post<{ vo: string; formid: string }, OpReply<Draft[]>>(),
  sysrun_savecss: post<Stamped & Tried & { data: string }, StampedReply>(),
  /** `data` is the text of a `FilterSolution`; its id is answered. */
  sysrun_savefiltersolution: post<Tried & { data: string; name: string; formid: string }, OpReply<string>>(),
  sysrun_saveheadhiddenfield: post<{ formid: string; data: string }>(),
  /** Answers the draft's id. */
  sysrun_savetempdata: post<
    Tried & { keyid: string; vo: string; formid: string; data: string; unanswered: string },
    OpReply<string>
  >(),
  sysrun_saveusertmp: post<Stamped & Tried & { data: string; key: string }, StampedReply>(),
  sysrun_savevodata: post<
    Limited & {
      vo: string
      formid: string
      /** For which a new record was entered. */
      company?: string | undefined
      /** The approver's, who saves for it. */
      task: string
      savekey?: string | undefined
      /** Names the edit; `attempt` counts its saves. */
      editkey: string
      attempt: number
      /** Earlier edits whose saves may have arrived. */
      unanswered: string
      head: string
      body: string
      bodydel: string
      filedel: string
      lostfields: string
      /** The draft that the record takes the place of, and its last try. */
      tempkeyid: string
      tempnewid?: string | undefined
      tempattempt?: number | undefined
    },
    OpReply<{ KeyID: string }>
  >({ typeid: false }),
  /** The key of the record that is "first", "prev", "next" or "last" as seen from another. */
  sysrun_tovouher: get<Limited & { formid: string; key: string; direction: string }, OpReply<string>>(),
  sysrun_voucherdata: get<
    Limited & { formid: string; key: string; node: string; approvetype: string; bodyf: string },
    RecordReply
  >({ typeid: false }),
  vue_getdesignmodel: get<{ formid: string; design?: string; cache?: string }, DesignReply>({
    typeid: false,
  }),
  vue_getdesignmodelpart: get<{ formid: string; design?: string }, DesignReply>({ typeid: false }),
  vue_savedesignmodel: post<
    SentDesign & { formtype?: string; state?: string; btnstatus?: string },
    DesignSaveReply
  >({ typeid: false }),
  vue_savedesignmodelpart: post<SentDesign, DesignSaveReply>({ typeid: false }),
}
