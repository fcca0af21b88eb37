import type { DesignKind, DesignOrder, DesignPage } from '../designs'
import type { OpReply } from '../reply'
import type { ParameterDefinition } from '../wire/data-set'
import type { AuditedView, LongColumn, PickQuestion, PlatformFunction } from '../wire/designing'
import type { Stamped, StampedReply, Tried } from '../wire/stamp'
import type { DataSetSaveReply } from '../wire/stored-design'
import { get, post, type Nothing } from './way'

/** Text of `{ Items, PageCount }`: the rows of a page, and how many there are on all. */
const picking = () => post<PickQuestion, OpReply<string>>({ typeid: false })

const pickLists = {
  sysrun_getdatalistlist: picking(),
  sysrun_getdmlist: picking(),
  sysrun_getreferformlist: picking(),
  sysrun_getreferlist: picking(),
}
export type PickListName = keyof typeof pickLists

export const designingOperations = {
  ...pickLists,
  /** Text of `{ list, unused }`: `DataModelEntry[]`, and the codes of data models that the form's record has no use for. */
  design_datamodel: get<{ formid: string }, OpReply<string>>({
    calledBy: 'sysdesign_datamodel',
    typeid: false,
  }),
  /** `ds` is the text of a `DataSetDefinition`. */
  sysrun_deldatacollection: post<{ ds: string }, StampedReply>({ typeid: false }),
  /** A class for the model's tables; "0" as `btb`: for its view. */
  sysrun_entity: post<{ vo: string; btb: string }, OpReply<string>>(),
  sysrun_formula: get<Nothing, OpReply<PlatformFunction[]>>({ typeid: false }),
  sysrun_getcodedemo: post<Nothing, StampedReply<string>>(),
  /** Text of `DataSetDefinition[]`. */
  sysrun_getdatacollection: get<{ formid: string }, OpReply<string>>({ typeid: false }),
  sysrun_getdesigns: post<
    { search: string; kind: DesignKind | ''; order: DesignOrder; descending: number; page: number },
    OpReply<DesignPage>
  >({ typeid: false }),
  sysrun_newdesign: post<Tried & { kind: DesignKind; code: string; title: string; model: string }>({
    typeid: false,
  }),
  sysrun_savecodedemo: post<Stamped & Tried & { doc: string }, StampedReply>(),
  /** `ds` is the text of a `DataSetDefinition`. */
  sysrun_savedatacollection: post<Tried & { ds: string }, DataSetSaveReply>({ typeid: false }),
  sysrun_tableaudit: get<Nothing, OpReply<LongColumn[]>>(),
  sysrun_viewaudit: get<Nothing, OpReply<AuditedView[]>>(),
  sysrun_viewtext: get<{ name: string }, OpReply<string>>(),
  vue_delformpara: post<Stamped & { formid: string; paraname: string }, StampedReply>(),
  vue_getformpara: post<{ formid: string }, OpReply<ParameterDefinition[]>>(),
  /** `parainfo` is the text of a `ParameterDefinition`. */
  vue_saveformpara: post<Tried & { formid: string; parainfo: string }, StampedReply>(),
}
