import { effectScope, markRaw, reactive } from 'vue'
import { uuid } from '@/lib/format/keys'
import { library } from '@/lib/scripts/library'
import type { FormHost, HostFeature, HostOptions, HostState } from './host'
import type { Registries } from './registries'

export interface HostMake extends Partial<HostOptions> {
  /** What this kind of host can do: a form takes all features, a screen few. */
  features: readonly HostFeature<object>[]
}

/** Makes a host of its features. Whoever makes it calls `leave` at its end, or stops its scope. */
export function createHost({ features, ...given }: HostMake): FormHost {
  const options: HostOptions = {
    name: '',
    formpara: {},
    dialogid: '',
    dialog: undefined,
    parent: null,
    query: {},
    path: '',
    go: () => undefined,
    ...given,
  }
  const scope = markRaw(effectScope(true))
  const state: Omit<HostState, 'form'> & Registries = {
    ...emptyState(),
    ...emptyRegistries(),
    options,
    parent: options.parent,
    formpara: options.formpara,
    scope,
  }
  const host = reactive(Object.assign(Object.create(library) as object, state)) as FormHost
  host.form = host
  scope.run(() => {
    for (const feature of features) Object.assign(host, feature(host))
  })
  return host
}

function emptyState(): Omit<HostState, 'form' | 'options' | 'parent' | 'formpara' | 'scope'> {
  return {
    basenode: '1',
    design: false,
    formid: '',
    controls: { form: {}, list: [] },
    data: { keyid: '', vofileid: '', zolva_approve_urgent: '0' },
    filterdata: {},
    remotedata: {},
    urlquery: {},
    datapara: {},
    parainfo: {},
    dsconfig: [],
    voucherinfo: { voucherno: '', bodys: [], autocode: false },
    headitems: {},
    bodyitems: {},
    ajaxinfo: {},
    userdefinfo: {},
    filterinfo: [],
    filterpara: {},
    precisionData: [],
    griddefconfig: {},
    formcss1: '',
    loginInfo: {
      loginCode: '',
      loginName: '',
      depCode: '',
      depName: '',
      depId: '',
      corpCode: '',
      corpName: '',
      corpId: '',
      posCode: '',
      posName: '',
      loginYear: '',
      loginMonth: '',
      loginDate: '',
      curDate: '',
      year: '',
      month: '',
      day: '',
      ip: '',
    },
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
  }
}

function emptyRegistries(): Registries {
  return {
    tbrefs: {},
    attachment: {},
    headattachment: {},
    docrefs: {},
    docinstance: {},
    zolvatreerefs: {},
    maps: {},
    calendar: {},
    videorefs: {},
    treerefs: {},
    comprefs: {},
    iframerefs: {},
    usertmpobj: {},
    bindcards: {},
    timerrefs: {},
  }
}
