import { isBlank } from '@common/blank'
import type { FormSettings } from '@common/design'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import type { FormParameter } from '@common/wire/form'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { takeUser, askPageUser, askUser } from '@/lib/session'
import { getPhrase } from '@/lib/translation'
import { earlyFormEvents, laterFormEvents, type FormScripts } from '../events'
import type { Lists } from '../lists'
import type { Host, HostFeature } from '../host'
import { buildDataSets, builders, definitionsOf, waits, type Definition } from '../load/data-sets'
import { parseDesign, stopWith, takeFormParameters } from '../load/design'
import { takeDataSets } from '../load/form-data'
import { awaitedLater, LoadStop, whileActive, takeFailure, type LoadState } from '../load/stop'
import { enterParameter } from '../of-the-day'
import { followNewFilters } from '../query-filters'
import { addScripts } from '../scripts'
import { portalBuilders, type PortalDataSets } from './data-sets'
import { loadFirstLists, loadOtherLists } from './first-lists'
import { addFields, enterDefaults } from './input-defaults'
import { startRefreshing, type AutoRefresh } from './refresh'
import type { PortalWalks } from './walks'

/** How a portal page or part comes to stand, and the scripts of its design that are there afterwards. */
export interface PortalLoad
  extends
    LoadState,
    Pick<Lists, 'afterLoadListData'>,
    Pick<FormScripts, 'loginfail' | 'afterListLoad' | 'afterFormInit' | 'valueChanged1'> {
  load(): Promise<void>
  /** Whether somebody is signed in. Parts on a page have the user of that page. */
  bloginsuc?: boolean
}

/** Where portal pages, the parts on them and parts that stand alone load differently. */
export interface PortalKind extends PortalDataSets {
  isPart: boolean
  /** Stands before the reason when the server refuses the design. */
  refusal?: string
  /** The scripts of the design that count, by the member that they become. */
  scripts: readonly (keyof PortalLoad)[]
  /** It has a user of its own. A part on a page has that of the page. */
  asksUser: boolean
  /** The parameters are filter values too. */
  parametersFilter?: boolean
  /** What a parameter is that the opener did not give. */
  defaultOf(host: Host, parameter: FormParameter): unknown
  /** Inputs begin with their default values. */
  entersDefaults: boolean
  /** The default of a box that is not ticked. */
  unticked?: string
  /** The data sets that are to refresh themselves. Asked before anything is drawn. */
  refreshes?: (host: PortalHost) => AutoRefresh[]
  /** It hangs on a wall, where it never stops. */
  isOnWall?: boolean

  /** What has to be there first: the parameters, and perhaps a user who signs on. */
  begin(host: Host): Promise<void> | void
  /** Looks at the settings, and may end the load. */
  check?(host: Host, settings: FormSettings, isSignedIn: boolean): void
  /** Tells whether a stranger has been signed on, now that the scripts of the design are there. */
  signOn?(host: Host, settings: FormSettings): Promise<boolean>
  /** Stands without data sets when the server refuses them. */
  standsAlone?: boolean
  /** Runs when the design is drawn, before its first script. */
  drawn?(host: Host, settings: FormSettings): void
}

type PortalHost = Host & PortalLoad & PortalWalks

export const portalLoad =
  (kind: PortalKind): HostFeature<PortalLoad, PortalWalks> =>
  (host) => ({
    loadFault: '',
    loadMayRetry: false,
    loadNeedsUser: false,
    async load() {
      host.loadFault = ''
      host.formloading = true
      try {
        await show(host, kind, await prepare(host, kind))
      } catch (error) {
        takeFailure(host, error)
      }
    },

    /** Lists may be there before the page is drawn, and scripts look for its controls. */
    afterLoadListData(gridName) {
      void host.whenReady().then(() => host.scope.active && host.afterListLoad?.(gridName))
    },
  })

/** Brings user, design and data sets. None needs another, so all are asked for at once and taken in their order. */
async function prepare(host: PortalHost, kind: PortalKind): Promise<FormSettings> {
  await whileActive(host, kind.begin(host))
  host.formid ||= host.options.name
  const { formid } = host
  const user = kind.asksUser ? awaitedLater(askPageUser()) : undefined
  const publicFunctions = kind.asksUser ? awaitedLater(host.setPublicFun()) : undefined
  const askFormData = () => awaitedLater(callOperation('sysrun_formdata', { formid }))
  let formData = askFormData()
  const reply = await whileActive(host, askDesign(host, kind))
  const isSignedIn = user ? takeUser(host, await whileActive(host, user)) : true
  if (user) host.bloginsuc = isSignedIn

  const design = readDesign(host, kind, reply)
  kind.check?.(host, design.form, isSignedIn)
  const parameters = parseRecord<FormParameter[] | null>(reply.result1) ?? []
  takeFormParameters(host, parameters, valueOf(kind), /^True$/)
  if (kind.parametersFilter) Object.assign(host.filterdata, host.datapara)
  const isGiven = ({ cparaname }: FormParameter) => (host.formpara[cparaname] ?? undefined) !== undefined
  for (const parameter of parameters.filter((one) => !isGiven(one)))
    enterParameter(host, parameter, kind.parametersFilter, () => kind.defaultOf(host, parameter))
  host.controls = design
  host.options.preload?.(host)
  const events = [...earlyFormEvents, ...laterFormEvents]
  const counting: readonly string[] = kind.scripts
  addScripts(
    host,
    events.filter(({ method }) => counting.includes(method)),
    design.form,
  )
  await whileActive(host, publicFunctions)
  if (!isSignedIn && (await whileActive(host, kind.signOn?.(host, design.form)))) {
    host.bloginsuc = takeUser(host, await whileActive(host, askUser()))
    formData = askFormData()
  }
  const isMissing = !kind.asksUser && kind.isPart && !reply.result
  const data = await whileActive(host, formData)
  if (kind.standsAlone && isRefused(data)) draw(host)
  takeFormData(host, data, isMissing)
  return design.form
}

function draw(host: PortalHost): void {
  host.visible = true
  host.formloading = false
}

function askDesign({ formid }: Host, { isPart }: PortalKind): Promise<OpReply> {
  return callOperation(isPart ? 'vue_getdesignmodelpart' : 'vue_getdesignmodel', { formid })
}

function readDesign(host: Host, { isPart, refusal = '' }: PortalKind, reply: OpReply) {
  const told = (reason: string) => getPhrase(...[refusal, reason].filter(Boolean))
  if (isRefused(reply)) return stopWith(told(reply.msg || '操作失败'), reply.nosession)
  const { result } = reply
  if (result === 'forbidden') return stopWith(told('无权限'))
  const stored = isPart ? result : (result as { formcontrols?: unknown } | null | undefined)?.formcontrols
  if (stored) return parseDesign(host.formid, stored)
  // A part without a design is an empty place.
  return isPart ? { form: {}, list: [] } : stopWith('Form格式不存在')
}

const valueOf =
  ({ defaultOf }: PortalKind) =>
  (host: Host, parameter: FormParameter): unknown =>
    host.formpara[parameter.cparaname] ?? defaultOf(host, parameter)

/** Where a part is missing its place says so: a box would stand before everybody who opens the page. */
function takeFormData(host: Host, reply: OpReply, isMissing: boolean): void {
  if (isRefused(reply)) {
    const fault = reply.msg || '操作失败'
    if (!isMissing) void alertBox(fault)
    // Who sees the page has read it now.
    throw new LoadStop(host.visible ? '' : fault)
  }
  takeDataSets(host, reply)
}

/** Draws the page while its data is on the way. */
async function show(host: PortalHost, kind: PortalKind, settings: FormSettings): Promise<void> {
  const refreshes = kind.refreshes?.(host) ?? []
  // What stands in a filter when its list first loads, filters it.
  followNewFilters(host, () => {
    addFields(host)
    if (kind.takesFilters) enterFilterValues(host)
    if (kind.entersDefaults) enterDefaults(host, kind.unticked)
  })
  if (definitionsOf(host).some(loadsByScript)) {
    // Scripts find all controls, also the scripts that bring data.
    draw(host)
    await whileActive(host, host.whenReady())
  }

  buildDataSets(host, portalBuilders(kind))()
  loadFirstLists(host)
  if (kind.isPart) loadOtherLists(host)
  if (kind.refreshes) startRefreshing(host, refreshes, kind.isOnWall)
  if (!host.visible) draw(host)

  await whileActive(host, host.whenReady())
  kind.drawn?.(host, settings)
  host.afterFormInit?.()
}

/** Those that the data sets of the kind "filter" give, where the page was opened with none. */
function enterFilterValues(host: Host): void {
  for (const definition of definitionsOf(host)) {
    if (definition.DataType !== 'filter') continue
    const missing = Object.entries(definition.Items ?? {}).filter(([name]) => isBlank(host.filterdata[name]))
    builders.filter(host, { ...definition, Items: Object.fromEntries(missing) })
  }
}

const loadsByScript = (definition: Definition) => definition.DataType === 'script' && !waits(definition)
