/*
 * Supplies the commands behind the frame's header: opening the home tab, changing the display
 * size, switching the company, and searching for functions and opening them. Their state lives on
 * the frame they are given, which is read and written there rather than through "this". Changing
 * size or company ends in a reload of the page, while a search fills the found list that openMenu
 * empties again.
 */
import { latest } from '@common/latest'
import { isRefused } from '@common/reply'
import { alertBox, toast } from '@/lib/messages'
import { tellFailure } from '@/lib/tell-failure'
import { callOperation, resultRows } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { giveUpUnsaved } from '@/lib/unsaved'
import { withBusy } from '@/lib/busy'
import type { Commands, FrameFeature } from './frame'

/** What the header's buttons do. */
export const commands: FrameFeature<Omit<Commands, 'doExit' | 'toLogin'>> = (frame) => {
  // Shared by all searches of this frame, so that a newer one overtakes those still running.
  const newest = latest()

  return {
    displaySize: 'zolva_standard',
    mycorp: [],
    found: [],

    toHome() {
      const home = frame.options.home()
      if (home) frame.openTab(home)
    },

    async setSize(size) {
      // mayDrop comes last, so it is not consulted when the size would stay the same.
      if (frame.options.design || size === frame.displaySize || !(await frame.mayDrop())) return
      frame.displaySize = size
      // The size must be stored before the reload, which loses everything held in memory.
      store.set('zolva_fontsize', size)
      giveUpUnsaved(window)
      location.reload()
    },

    async loadCompanies() {
      try {
        const reply = await callOperation('sysrun_getmycorp')
        if (!isRefused(reply)) frame.mycorp = resultRows(reply)
      } catch (failure) {
        // The frame works without the list, and its start tells when the server can't be reached.
        console.error(failure)
      }
    },

    async saveMyCorp(code) {
      if (frame.options.design || code === frame.loginInfo.corpCode || !(await frame.mayDrop())) return
      const reply = await withBusy('正在切换组织...', () =>
        callOperation('sysrun_savemycorp', { corpcode: code }),
      )
      // Without a reply or after a refusal the page stays as it is; only an accepted switch
      // reloads it.
      if (!reply) return
      if (isRefused(reply)) return toast.warning(reply.msg)
      giveUpUnsaved(window)
      location.reload()
    },

    async funSearch(text) {
      if (frame.options.design) return false
      if (!text) {
        // Also an answer that is still on its way is not wanted any more.
        newest.cancel()
        frame.found = []
        return true
      }
      try {
        const reply = await newest(callOperation('sysrun_searchfun', { key: text }))
        // An overtaken search ends here and leaves the list to the newer one.
        if (!reply) return false
        if (isRefused(reply)) {
          await alertBox(reply.msg ?? '')
          return false
        }
        frame.found = reply.result ?? []
        return true
      } catch (failure) {
        tellFailure(failure)
        return false
      }
    },

    openMenu(value) {
      // "1~单据~#/a" opens a tab, while "1~单据" has no page and "1~单据~#/a~b" has a part too many. The
      // list is emptied in every case.
      const [ccode = '', cname = '', cpage, ...more] = value.split('~')
      if (cpage !== undefined && more.length === 0) frame.openTab({ ccode, cname, cpage })
      frame.found = []
    },
  }
}
