import { effectScope, markRaw, onScopeDispose, reactive } from 'vue'
import { uuid } from '@/lib/format/keys'
import { noLogin } from '@/lib/login-info'
import { library } from '@/lib/scripts/library'
import { dataSets } from './data-sets'
import { hostDialogs } from './dialogs'
import type { Host, HostOptions, HostState, Provided } from './host'
import { lists } from './lists'
import { look } from './look'
import { members } from './members'
import { emptyRegistries, enterPart } from './parts'
import { pending } from './pending'
import { readiness } from './readiness'
import { nameRecord, openRecord, type RecordMembers } from './record/open-record'
import type { Registries } from './registries'
import { walks } from './walks'

/**
 * Those of `CommonMembers`, in their order. A kind of host that wants one with other options gives it as `common`, and a
 * later feature may replace a member of theirs.
 */
const commonFeatures = {
  readiness,
  pending,
  walks: walks(),
  look,
  members: members(),
  dataSets: dataSets(),
  lists: lists(),
  dialogs: hostDialogs(),
}

export type AnyFeature = (host: never) => object

/** All that a list of features gives. */
type MembersOf<Features> = Features extends readonly [(host: never) => Provided<infer Members>, ...infer Rest]
  ? Members & MembersOf<Rest>
  : unknown

export interface HostMake<Features> extends Partial<HostOptions> {
  /** What this kind of host can do beyond what all can. Each must find what it needs among the others. */
  features: Features & NoInfer<readonly ((host: Host & MembersOf<Features>) => object)[]>
  /** What all hosts have, with this kind's options: `{ lists: lists({ … }) }`. */
  common?: Partial<typeof commonFeatures>
}

/**
 * Makes a host, whose type has the members of its features and no others. Whoever makes it stops its scope at its end,
 * and draws its dialogs with `HostDialogs`.
 */
export function createHost<const Features extends readonly AnyFeature[]>({
  features,
  common,
  ...given
}: HostMake<Features>): Host & MembersOf<Features> {
  const options: HostOptions = {
    name: '',
    formpara: {},
    dialogid: '',
    dialog: undefined,
    parent: null,
    query: {},
    path: '',
    go: () => undefined,
    isDisplayed: () => true,
    ...given,
  }
  const scope = markRaw(effectScope(true))
  const state: Omit<HostState, 'form' | keyof RecordMembers> & Registries = {
    ...emptyState(),
    record: openRecord(),
    ...emptyRegistries(() => host),
    ...(options.marks ?? { basenode: '1' }),
    options,
    name: options.name,
    dialog: options.dialog,
    dialogid: options.dialogid,
    parent: options.parent,
    design: options.design ?? false,
    formpara: options.formpara,
    scope,
  }
  const host: Host & MembersOf<Features> = reactive(
    Object.assign(Object.create(library) as object, state),
  ) as never
  host.form = options.form ?? host
  nameRecord(host)
  scope.run(() => {
    onScopeDispose(() => host.record.scope.stop())
    if (options.form) enterPart(host)
    const all = [...Object.values({ ...commonFeatures, ...common }), ...features]
    for (const feature of all) Object.assign(host, feature(host))
  })
  return host
}

const emptyState = () =>
  ({
    formid: '',
    controls: { form: {}, list: [] },
    filterdata: {},
    remotedata: {},
    urlquery: {},
    datapara: {},
    parainfo: {},
    dsconfig: [],
    voucherinfo: { voucherno: '', bodys: [], autocode: false },
    headitems: {},
    bodyitems: {},
    lostfields: { head: [], bodies: {} },
    ajaxinfo: {},
    userdefinfo: {},
    filterinfo: [],
    filterpara: {},
    precisionData: [],
    griddefconfig: {},
    formcss1: '',
    loginInfo: noLogin(),
    storetype: 'local',
    refinputval: '',
    userdata: {},
    beforereferdata: {},
    pop: { width: '500px', html: '', modal: true, title: '', Visible: false },
    drawvisibles: {},
    saveWarning: true,
    vostate: 'browse',
    formlock: true,
    massWrites: 0,
    formloading: true,
    visible: false,
    documentTitle: '',
    mainid: uuid(),
  }) satisfies Partial<HostState>
