import { onScopeDispose, watch } from 'vue'
import { isOn, type FormSettings } from '@common/design'
import { bridge } from '@/lib/bridge'
import { withBusy } from '@/lib/busy'
import { onFullScreenChange } from '@/lib/page'
import { setPageTitle } from '@/lib/page/title'
import { jsconfig } from '@/lib/platforms'
import { trackRequests, type RequestTracker } from '@/lib/request/tracking'
import { isProduc } from '@/lib/server'
import { askPageUser, takeUser } from '@/lib/session'
import { getLang } from '@/lib/translation'
import { ownTurn } from '@/lib/turn'
import { askBeforeUnload, isUnsaved, standInside, wouldLose } from '@/lib/unsaved'
import { beforeInitEvent, earlyFormEvents, type FormScripts } from './events'
import type { FormHost, FormFeature } from './host'
import { signOnByPlatform, takeParameters, takePlatform } from './load/address'
import { buildDataSets, hasFirstScripts } from './load/data-sets'
import { askDesign, readDesign } from './load/design'
import { planFirstLists } from './load/first-lists'
import { enterFilters } from './load/filters'
import { askFormData, askHiddenFields, takeFormData } from './load/form-data'
import { closeLostInputs } from './load/lost-fields'
import { awaitedLater, LoadStop, refuse, whileActive, takeFailure, type LoadState } from './load/stop'
import { initVoucher, isAsOpened, type Beginning } from './load/voucher'
import { drawWatermark } from './load/watermark'
import { addLaterScripts, addScripts } from './scripts'
import { isShown } from './visibility'

/** How a form comes to stand, and the scripts of its design that are there afterwards. */
export interface FormLoad extends LoadState, Omit<FormScripts, 'afterVoucherLoad'> {
  /** Ends when the reference defaults of body items have brought their other fields. */
  bodyDefaultsLoaded?: Promise<unknown>
  /** Runs once, when the form is shown. */
  load(): Promise<void>
  loadAgain(): Promise<void>
  VoucherInit(): Promise<void>
  opened?: Beginning
  /** Whether it still shows what it was opened for. */
  isAsOpened(): boolean
}

/** Milliseconds after which lists stop waiting for the start scripts, and take what those have set until then. */
const patience = 800
/** Milliseconds that late controls may take before a mask keeps the user from a form that hasn't started. */
const maskDelay = 300

export const load: FormFeature<FormLoad> = (host) => {
  const scriptRequests = trackRequests()

  return {
    loadFault: '',
    loadMayRetry: false,
    loadNeedsUser: false,

    async load() {
      window.activehost = host
      guardRecord(host)
      await host.loadAgain()
    },

    async loadAgain() {
      host.loadFault = ''
      // The form stands, and only its record did not come.
      if (host.visible) return host.loadVoucherData(host.formpara.key ?? '')
      host.formloading = true
      try {
        const settings = await prepare(host)
        const loadDataSets = buildDataSets(host)
        closeLostInputs(host)
        takeFilterValues(host)
        enterFilters(host)
        loadDataSets()
        await show(host, settings, scriptRequests)
      } catch (error) {
        takeFailure(host, error)
      }
    },

    VoucherInit: () => initVoucher(host, scriptRequests),
    isAsOpened: () => isAsOpened(host),
  }
}

/**
 * Brings design, rights and data sets. Requests that don't need each other are out together; what they bring is taken
 * in a fixed order, because scripts run in between.
 */
async function prepare(host: FormHost): Promise<FormSettings> {
  takeParameters(host)
  takePlatform(host)
  void jsconfig()
  host.scope.run(() => onScopeDispose(onFullScreenChange(() => host.setScreen())))

  const firstUser = awaitedLater(askPageUser())
  let [reply] = await whileActive(host, Promise.all([askDesign(host), host.setPublicFun()]))
  // Most designs are for users alone, so the platform around the page signs its own on first. A form inside another one
  // has the user of that, who may have entered something there.
  const isPlatformUser =
    Boolean(reply.nosession && !host.options.name) &&
    (await whileActive(host, signOnByPlatform(host, { needsUser: true })))
  if (isPlatformUser) reply = await whileActive(host, askDesign(host))
  const design = readDesign(host, reply)
  const { form: settings } = design
  addScripts(host, [beforeInitEvent], settings)
  await whileActive(host, host.beforeFormInit?.())
  addScripts(host, earlyFormEvents, settings)
  host.controls = design

  const hasSignedOn = isPlatformUser || (await whileActive(host, signOnByPlatform(host)))
  // A script may have signed somebody on too.
  const user = hasSignedOn || host.beforeFormInit ? awaitedLater(askPageUser()) : firstUser
  const formData = awaitedLater(askFormData(host))
  const hiddenFields = isOn(settings.bitemset) ? askHiddenFields(host) : undefined
  host.options.preload?.(host)
  const isSignedIn = takeUser(host, await whileActive(host, user))
  if (isOn(settings.checklogin) && isProduc() && !isSignedIn) await refuseStranger(host)

  nameForm(host, settings)
  if (hiddenFields) {
    const hidden = await whileActive(host, hiddenFields)
    host.headHiddenItems = hidden ?? {}
    host.lacksHiddenItems = !hidden
  }
  addLaterScripts(host, settings)
  takeFormData(host, await whileActive(host, formData))
  return settings
}

async function refuseStranger(host: FormHost): Promise<never> {
  if (!host.loginfail) return refuse(host)
  await host.loginfail()
  throw new LoadStop('请先登录')
}

function nameForm(host: FormHost, { title }: FormSettings): void {
  if (title) void setPageTitle(title)
  else document.title = getLang('默认功能')
  host.documentTitle = document.title
  if (!isOn(host.formpara.urlquery?.app)) return
  try {
    bridge.post({ type: 'showtitle', title: document.title })
  } catch (error) {
    console.warn(error)
  }
}

/** Filter inputs begin with what the page's address says of them. */
function takeFilterValues({ formpara, filterdata, headInputs }: FormHost): void {
  const { urlquery = {} } = formpara
  const inputs = headInputs.filter(({ isfilter }) => isOn(isfilter)).map(({ field = '' }) => field)
  for (const field of new Set([...Object.keys(filterdata), ...inputs])) {
    if (field in urlquery) filterdata[field] = decoded(String(urlquery[field]))
  }
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Draws the form. The record is on its way before; lists follow when the form's own first script has prepared them. */
async function show(host: FormHost, settings: FormSettings, scriptRequests: RequestTracker): Promise<void> {
  if (host.voucherinfo.voucherno) window.activehost = host
  host.setCustomHidden()
  host.bodyDefaultsLoaded = host.setBodyDefValue().catch(console.error)
  const lists = planFirstLists(host)
  const draw = () => {
    host.visible = true
    host.formloading = false
  }
  // Scripts of data sets go on as soon as their answers come, and expect the controls then.
  const drawing = hasFirstScripts(host) ? undefined : ownTurn().then(draw)
  if (drawing) host.waitFor(drawing)
  else draw()

  const started = awaitedLater(host.VoucherInit())
  await whileActive(host, drawing)
  await whileActive(
    host,
    withBusy('努力加载中...', () => host.whenReady(), maskDelay),
  )
  lists.loadCards()

  const loadGrids = () => {
    scriptRequests.stop()
    lists.loadGrids()
  }
  const waiting = setTimeout(() => {
    lists.reloadChangedGrids()
    loadGrids()
  }, patience)
  host.scope.run(() => onScopeDispose(() => clearTimeout(waiting)))
  await whileActive(host, started)
  drawWatermark('div_' + host.mainid, settings.water)
  void scriptRequests.answered().then(() => host.scope.active && loadGrids())
}

/**
 * While a record is being edited, the browser asks before it closes or reloads the page over what was entered, and so does
 * whatever else leaves the page, also when another window there is the newest.
 */
function guardRecord(host: FormHost): void {
  let release: (() => void) | undefined
  host.scope.run(() => {
    onScopeDispose(standInside(() => (isShown(host) ? host : undefined)))
    watch(
      () => isUnsaved(host) && isShown(host),
      (unsaved) => {
        release?.()
        release = unsaved ? askBeforeUnload(() => wouldLose(host)) : undefined
      },
    )
    onScopeDispose(() => release?.())
  })
}
