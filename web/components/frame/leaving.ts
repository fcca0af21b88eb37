/*
 * Handles the user menu's commands and the way to the sign-in page. Signing out asks the user
 * first, then the server, and clears what the browser keeps only after the server has accepted. A
 * lost session goes through toLogin instead, which opens the sign-in page only if no unsaved data
 * would go with it.
 */
import { getLang } from '@/lib/translation'
import type { Router } from 'vue-router'
import { dropTokens } from '@/lib/app-user'
import { withBusy } from '@/lib/busy'
import { confirm, toast } from '@/lib/messages'
import { forgetUser } from '@/lib/kept-for-user'
import { accepted, callOperation } from '@/lib/request/operation'
import { baseUrl } from '@/lib/server'
import { endDoubts } from '@/lib/session-doubt'
import { openSignIn } from '@/lib/sign-in-page'
import { store } from '@/lib/store'
import type { Commands, FrameFeature } from './frame'

/** The ways out of the frame, and the user's own pages beside them in the user menu. */
export const leaving =
  (router: Router): FrameFeature<Pick<Commands, 'doExit' | 'toLogin'>> =>
  (frame) => {
    const { options } = frame

    function openSignInPage(): void {
      endDoubts(false)
      const page = options.signInPage()
      if (!page) {
        // The frame stays, with nothing in it for whoever sits down next.
        frame.tabs = []
        frame.takeMenu([], [])
        frame.startFault = '登录页面路由未设定'
        return toast.warning(frame.startFault)
      }
      frame.clearTimer()
      openSignIn(router, page, options.config ? 'administrator' : 'link')
    }

    async function signOut(): Promise<void> {
      // One question is enough: that about unsaved data, when there is any.
      if (!(await (frame.holdsUnsaved() ? frame.mayDrop() : confirm('确认要退出系统吗?', '退出')))) return
      const reply = await withBusy('正在退出...', async () =>
        accepted(await callOperation('sysrun_loginout')),
      )
      // A refused or failed sign-out stops here, with the timer, the stored keys and the tabs as
      // they were.
      if (!reply) return
      frame.clearTimer()
      for (const key of options.clearedKeys) store.set(key, '')
      forgetUser()
      dropTokens()
      // The exit script is awaited before the sign-in page opens. By then the listed keys are
      // already empty, so it can't read them from the store.
      await frame.userExit?.()
      openSignInPage()
    }

    const commands: Record<string, () => void | Promise<void>> = {
      exit: signOut,
      1: () =>
        frame.openTab({
          ccode: 'myinfo',
          cname: getLang('基本信息', 'user'),
          cpage: baseUrl() + 'me/profile.html',
        }),
      2: () => frame.openTab({ ccode: 'changpwd', cname: '修改密码', cpage: options.passwordPage() }),
    }

    return {
      async doExit(command) {
        // In design mode no command runs, and one without an entry in the table is passed over.
        if (!options.design) await commands[command]?.()
      },

      toLogin() {
        if (!frame.holdsUnsaved()) return openSignInPage()
        // The tabs stay open under the sign-in form, so their unsaved data outlives the lost
        // session.
        frame.clearTimer()
        frame.signInVisible = true
      },
    }
  }
