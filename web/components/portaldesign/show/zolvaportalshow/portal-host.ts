/*
 * Builds the host of a portal page by giving `createHost` the shared portal parts, a list of
 * features and a description of how such a page loads. That description signs the user on, checks
 * the form's settings and draws the watermark. The caller's options are spread last, so a `common`
 * or `features` among them replaces the one here whole.
 */
import { isOn, type FormSettings } from '@common/design'
import { setPageTitle } from '@/lib/page/title'
import { jsconfig } from '@/lib/platforms'
import { isProduc } from '@/lib/server'
import { createHost, type Host, type HostOptions } from '@/components/host'
import { hostDialogs } from '@/components/host/dialogs'
import { signOnByPlatform, takePlatform } from '@/components/host/load/address'
import { stopWith } from '@/components/host/load/design'
import { refuse } from '@/components/host/load/stop'
import { drawWatermark } from '@/components/host/load/watermark'
import { members } from '@/components/host/members'
import {
  lightLists,
  pageRefreshes,
  portalCommon,
  portalDialogRules,
  portalDialogs,
  portalLoad,
  portalLook,
  portalWalks,
  takeAddress,
  type PortalKind,
} from '@/components/host/portal'
import { pageMembers } from './page-members'

const page: PortalKind = {
  isPart: false,
  emptyRows: 'remotedata',
  takesFilters: true,
  parametersFilter: true,
  scripts: ['loginfail', 'afterListLoad', 'afterFormInit', 'valueChanged1'],
  asksUser: true,
  defaultOf: (host, { cdefvalue }) => host.transLateValue(cdefvalue),
  entersDefaults: true,
  refreshes: pageRefreshes,

  async begin(host) {
    // `leave` in the page members hands this back to the parent, but only while this host still
    // holds it.
    window.activehost = host
    takeAddress(host)
    takePlatform(host)
    await signOnByPlatform(host, { keepsSession: true })
    // Neither call is awaited: both start once sign-on has resolved, and `begin` ends without
    // them.
    void jsconfig()
    void host.loadCss()
  },
  check,
  drawn: ({ mainid }, { water }) => void drawWatermark('div_' + mainid, water),
}

function check(host: Host, { stopuse, checklogin, title }: FormSettings, isSignedIn: boolean): void {
  if (isOn(stopuse)) stopWith('该功能暂停使用')
  // All three must hold, so outside production a visitor who isn't signed in gets past
  // `checklogin`.
  if (isOn(checklogin) && isProduc() && !isSignedIn) refuse(host)
  host.documentTitle = title ?? ''
  void setPageTitle(host.documentTitle)
}

/** The host of a portal page. Whoever makes it calls `leave` at its end. */
export function createPortalHost(options: Partial<HostOptions>) {
  return createHost({
    common: {
      ...portalCommon({ refusal: '加载自定义数据源错误' }),
      members: members({ designer: 'pdesign' }),
      dialogs: hostDialogs(portalDialogRules),
    },
    features: [portalWalks, lightLists(), portalDialogs, portalLook, portalLoad(page), pageMembers] as const,
    ...options,
  })
}

export type PortalHost = ReturnType<typeof createPortalHost>
