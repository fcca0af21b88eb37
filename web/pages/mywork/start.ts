/*
 * Finds out who the user is and only then loads the lists. Signing on goes by an `appid` in the
 * address, by the surrounding program for dd and wx, or is skipped; the session is asked in each
 * case unless that step failed or the page is being left. Failures up to there end in
 * `startFault`.
 */
import { today } from '@/kit/today'
import { mobiletype } from '@/lib/environment'
import { getDate } from '@/lib/format/dates'
import { setPageTitle } from '@/lib/page/title'
import { bindingAddress, ddconfig, getWxInfo } from '@/lib/platforms'
import { failureText } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { getLoginInfo } from '@/lib/session'
import { store } from '@/lib/store'
import type { HostFeature } from '@/components/host'
import type { DoneWork } from './done-work'
import type { WorkLists } from './lists'
import { workKinds } from './work'

/** Nothing is asked for before it is certain whose tasks they are. */
export interface Start {
  startFault: string
  /** Nobody is signed in, and no program around the page says who its user is. */
  isSignedOut: boolean
  start(): Promise<void>
}

const failed = '登录失败'

export const start: HostFeature<Start, WorkLists & DoneWork> = (host) => {
  const { appid, code, agentid, msgflag } = host.options.query

  /** False when the page is being left. */
  async function signOn(): Promise<boolean> {
    if (appid) {
      store.set('mobiletype', 'fs')
      if (!(await getWxInfo('fs', String(code ?? ''), String(appid)))) throw new Error(failed)
    } else if (['dd', 'wx'].includes(mobiletype())) {
      const outcome = await ddconfig(String(agentid ?? ''))
      // 1 goes on, 3 leaves for the binding page, 2 leaves without a new address, and anything
      // else is a failure.
      if (outcome === 3) host.options.go(bindingAddress(host.options.path))
      if (outcome === 2 || outcome === 3) return false
      if (outcome !== 1) throw new Error(failed)
    }
    return true
  }

  return {
    startFault: '',
    isSignedOut: false,

    async start() {
      // Cleared first, so that a repeated start doesn't show the last outcome.
      host.startFault = ''
      host.isSignedOut = false
      try {
        if (!(await signOn())) return
        if (!(await getLoginInfo(host))) {
          // Inside a mobile program a missing session is a failure, not a user who may sign in.
          if (mobiletype()) throw new Error(failed)
          host.isSignedOut = true
          return
        }
      } catch (error) {
        host.startFault = failureText(error)
        return
      }
      // Not awaited: if marking the message as read fails, the tasks still load.
      if (msgflag) callOperation('setmsgcardread', { keyid: msgflag }).catch(console.warn)
      // The company's day is known now.
      host.pageinfo3.bdate = getDate(today())
      host.documentTitle = workKinds[host.sptype]?.title ?? ''
      if (host.documentTitle) void setPageTitle(host.documentTitle)
      await host.loadVeryData()
      host.followNews()
      host.followDecisions()
      window.activehost = host
    },
  }
}
