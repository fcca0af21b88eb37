import { baseUrl } from '@/lib/server'
import type { FrameOptions } from './options'

/** The options of the frame that every company has. */
export function standardFrame(signInPage = 'login'): FrameOptions {
  return {
    design: false,

    themeKey: 'zolva_theme',
    firstTheme: () => 'blue1',

    runsServerScript: true,
    pageTitle: (usercorp) => usercorp,

    home: () => ({
      ccode: 'sys_homepage',
      cname: '首页',
      cpage: '#/pshow?formid=52bdecf1-a193-4fa6-8ff1-c8468e1a116c',
    }),
    navigationTab: () => ({
      ccode: 'bootmenu',
      cname: '功能导航',
      cpage: 'zolva/go.htm#/menu',
      copentype: 'inner',
    }),
    ownNavigation: true,
    opensEmptyPages: false,
    refreshesFirstPage: true,
    asksAlways: false,

    messagesAtOnce: 3,
    asksChatCount: true,

    passwordPage: () => baseUrl() + 'zolva/go.htm#/pwd',
    clearedKeys: ['date', 'info'],
    signInPage: () => signInPage,
  }
}
