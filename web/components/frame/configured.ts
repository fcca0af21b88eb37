import { isOn } from '@common/design'
import { compileScript } from '@/lib/scripts/compile'
import { functionAddress } from '@/lib/frame-host'
import { baseUrl, getServerType } from '@/lib/server'
import { given, type FrameConfig } from './config'
import type { FrameOptions } from './options'

/** The options of a frame that a stored record shapes. The record is read anew each time, so it may be edited. */
export function configuredFrame(config: FrameConfig, design: boolean): FrameOptions {
  return {
    config,
    design,

    themeKey: 'zolva_theme_user',
    firstTheme: () => given(config.theme) || 'blue',

    get hidedb() {
      return isOn(config.hidemywork) ? '1' : '0'
    },
    runsServerScript: false,
    pageTitle(usercorp) {
      const title = plain(given(config.title))
      return title ? `${title}(${usercorp})` : usercorp
    },

    home() {
      const address = given(config.homeurl)
      return address ? { ccode: 'sys_homepage', cname: '首页', cpage: functionAddress(address) } : undefined
    },
    navigationTab: () => ({
      ccode: 'bootmenu',
      cname: '功能导航',
      cpage: `zolva/go.htm#/menu?hidedb=${config.hidemywork ?? ''}`,
      copentype: 'inner',
    }),
    ownNavigation: false,
    opensEmptyPages: true,
    refreshesFirstPage: false,
    asksAlways: true,

    messagesAtOnce: Infinity,
    asksChatCount: false,

    passwordPage: () =>
      baseUrl() + (getServerType() === 'framework' ? 'sysplat/changepwd.aspx' : 'plat/changepwd'),
    clearedKeys: ['username', 'date', 'info', 'loginform'],
    signInPage: () => given(config.loginurl),
  }
}

/** The title's style: written out, or as an expression over the theme's name. */
export function titleStyle({ titlestyle }: FrameConfig, theme: string): string {
  const text = given(titlestyle).replace(/;\s*$/, '')
  if (!text.includes('theme')) return text
  const silent = () => ''
  const script = { owner: '导航框架', name: 'titlestyle', params: ['theme'], body: `return (${text}\n)` }
  const style = compileScript({ ...script, onCompileError: silent, onError: silent })?.(theme)
  return typeof style === 'string' ? style : ''
}

/** The title may hold markup, which the browser's own title line can't draw. */
function plain(markup: string): string {
  return markup.replace(/<[^>]*>/g, '')
}
