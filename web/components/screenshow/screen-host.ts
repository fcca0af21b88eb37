import { isOn, type ControlDescriptor, type FormSettings, type TableDescriptor } from '@common/design'
import { isTimed, untimed } from '@/lib/actions/data-sets'
import { bMobile } from '@/lib/environment'
import { setPageTitle } from '@/lib/page/title'
import { jsconfig } from '@/lib/platforms'
import { isProduc } from '@/lib/server'
import { store } from '@/lib/store'
import { createHost, type Host, type HostFeature, type HostOptions, type Row } from '@/components/host'
import { hostDialogs, type HostDialogs } from '@/components/host/dialogs'
import { gridOf, sourceOf } from '@/components/host/bodies'
import { keepSort, keptSort } from '@/components/host/list-page'
import { firstOrder } from '@/components/host/list-query'
import { mostDrawn, type ListOptions, type Lists, type SortEntry } from '@/components/host/lists'
import { signOnByPlatform } from '@/components/host/load/address'
import { refuse } from '@/components/host/load/stop'
import { members } from '@/components/host/members'
import {
  addressOf,
  lightLists,
  portalCommon,
  portalDialogRules,
  portalDialogs,
  portalLoad,
  type LightLists,
  type PortalKind,
  type PortalWalks,
  type AutoRefresh,
} from '@/components/host/portal'
import { pageMembers } from '@/components/portaldesign/show/zolvaportalshow/page-members'
import { screenLook } from './screen-look'
import { screenWalks } from './screen-walks'

const screen: PortalKind = {
  isPart: false,
  emptyRows: 'remotedata',
  takesFilters: true,
  scripts: ['loginfail', 'afterListLoad', 'afterFormInit', 'valueChanged1'],
  asksUser: true,
  /** The opener goes before the address, and that before the default. */
  defaultOf(host, { cparaname, cdefvalue }) {
    const given = addressOf(host)
    return cparaname in given ? given[cparaname] : host.transLateValue(cdefvalue)
  },
  entersDefaults: true,
  unticked: '0',
  refreshes: screenRefreshes,
  isOnWall: true,
  standsAlone: true,

  begin(host) {
    const { name, query } = host.options
    window.activehost = host
    host.formid = name || String(query.formid ?? '')
    if (bMobile()) {
      if (query.appid) store.set('mobiletype', 'fs')
      void jsconfig()
    }
    void host.loadCss()
  },

  check(host, { checklogin, title }, isSignedIn) {
    if (isOn(checklogin) && isProduc() && !isSignedIn) refuse(host)
    host.documentTitle = title ?? ''
    void setPageTitle(host.documentTitle)
  },

  /** On a server's own pages strangers have been refused before. */
  signOn: async (host: Host, { checklogin }: FormSettings) =>
    isOn(checklogin) && signOnByPlatform(host, { keepsSession: false }),
}

/** Widgets, marquees, charts and tables. Master data stands in the record, where users may have changed it. */
function screenRefreshes({
  dataControls,
  chartControls,
  tableControls,
  dsconfig,
}: Host & PortalWalks): AutoRefresh[] {
  const autoRefresh = (code: unknown, settings: ControlDescriptor) => ({ code, settings })
  const isMaster = ({ code }: AutoRefresh) =>
    dsconfig.some(({ DsCode, DataType }) => DsCode === code && DataType === 'datamaster')
  return [
    ...dataControls.map((widget) => autoRefresh(widget.datasource, widget)),
    ...chartControls.map((chart) => autoRefresh(chart.options?.datasource, chart)),
    ...tableControls.map((table) => autoRefresh(table.datasource, table)),
  ].filter((one) => !isMaster(one))
}

/** The short load is the only one of lists. Other data sets page their rows as they do anywhere. */
const shortLists: HostFeature<Pick<Lists, 'loadListData' | 'drawList'>, LightLists> = (host) => {
  const { loadListData, drawList } = host

  /** Those that widgets draw as a whole, without a grid. */
  const wholeLists = new Set<string>()

  /** By data source: the name that it was asked for by last. Each of its grids has one, and it has its own. */
  const askedNames = new Map<string, string>()

  /** By data source: how the rows that are here were sorted. */
  const shownSorts = new Map<string, SortEntry[] | undefined>()

  /** As the user has sorted the list, or its design. */
  function sortText(grid: TableDescriptor): string | undefined {
    const source = host.bodyitems[sourceOf(grid)]
    const sort = keptSort(host, grid) ?? (source && firstOrder({ control: grid, source }).sort)
    return sort && JSON.stringify(sort)
  }

  return {
    drawList(list, isWhole) {
      const wantsMore = isWhole && !wholeLists.has(list)
      if (isWhole) wholeLists.add(list)
      if (!askedNames.has(list)) drawList(list, isWhole)
      else if (wantsMore) host.loadListData(list)
    },
    loadListData(name, options, onLoaded, forPrint) {
      // One that is asked for by its list's name keeps its order, too.
      const grid = host.gridControls.find((control) => control.name === name) ?? gridOf(host, name)
      if (grid && !(sourceOf(grid) in host.bodyitems)) return loadListData(name, options, onLoaded, forPrint)
      const source = grid ? sourceOf(grid) : name.toLowerCase()
      if (grid && options?.sort) keepSort(host, grid, options.sort)
      const sort = grid && keptSort(host, grid)
      // Timers, headers, pagers and whoever says nothing ask anew for what a script has asked for, and for as many rows.
      const asksAnew = !options || isTimed(options) || options.ispaging || isOrderAlone(options)
      const last = asksAnew && (untimed(host.filterpara[askedNames.get(source) ?? name]) as Row | undefined)
      askedNames.set(source, name)
      const most = !grid && wholeLists.has(source) ? mostDrawn : undefined
      const limit = (last ? last.limit : options?.limit) ?? most
      const order = grid ? { sort: sortText(grid) } : options?.sort && { sort: JSON.stringify(options.sort) }
      const asked = { ...last, ...options, limit, ispaging: undefined, ...order }
      host.loadListData1(name, asked, async (result) => {
        if (grid && result?.bsuc) shownSorts.set(source, sort)
        else if (grid && result && options && isOrderAlone(options))
          keepSort(host, grid, shownSorts.get(source))
        if (result?.bsuc) {
          host.afterLoadListData(name)
          // The screen's own script comes before the caller's.
          await host.whenReady()
        }
        onLoaded?.(result)
      })
    },
  }
}

/** Headers ask for the same rows in another order. A script may also ask for the best ten, say. */
const isOrderAlone = (options: ListOptions) =>
  !!options.sort && Object.keys(options).every((name) => ['sort', 'start', 'bsearch'].includes(name))

/** Screens have no drawers: what asks for one opens in a dialog. */
const dialogsOnly: HostFeature<Pick<HostDialogs, 'openDrawer'>> = (host) => ({
  openDrawer: (options) => host.showDialog(options),
})

/** Whether somebody has just pressed something. Older browsers don't tell. */
const isAttended = () => (navigator as Partial<Navigator>).userActivation?.isActive ?? true

/** The host of a big screen. Whoever makes it calls `leave` at its end. */
export function createScreenHost(options: Partial<HostOptions>) {
  return createHost({
    common: {
      ...portalCommon({ refusal: '加载自定义数据源错误', showsFaults: true, isAttended }),
      members: members({ designer: 'scdesign' }),
      dialogs: hostDialogs(portalDialogRules),
    },
    features: [
      screenWalks,
      lightLists({ isOnly: true, takesLists: true }),
      shortLists,
      portalDialogs,
      dialogsOnly,
      screenLook,
      portalLoad(screen),
      pageMembers,
    ] as const,
    ...options,
  })
}

export type ScreenHost = ReturnType<typeof createScreenHost>
