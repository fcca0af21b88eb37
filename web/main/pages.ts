/*
 * Ties each path to a function that imports its page, so that a page's code is fetched only when
 * its loader is called. Most loaders import their component directly, the four mail folders share
 * one, and the designers' pages take a detour through a second table that is itself imported on
 * demand. The route table is built from these keys, and their order is kept there.
 */
import type { Component } from 'vue'
import type { ClientPage } from '@common/client-pages'

/**
 * The shape that a dynamic import of a .vue file has: the component is the module's default
 * export.
 */
export type PageLoader = () => Promise<{ default: Component }>

/**
 * Pages by the path that opens them. The build reads this table too: the entry page asks for a page's files before the
 * client has started.
 */
export const pages: Record<string, PageLoader> = {
  '/index': () => import('../pages/index/Index.vue'),
  '/login': () => import('../pages/login/Login.vue'),
  '/loginform': () => import('../pages/loginform/LoginFormPage.vue'),
  '/wxlogin': () => import('../pages/wxlogin/WeChatLogin.vue'),
  '/pwd': () => import('../pages/pwd/PasswordPage.vue'),
  '/welcome': () => import('../pages/welcome/Welcome.vue'),
  '/ddcode': () => import('../pages/ddcode/DingTalkCode.vue'),
  '/main': () => import('../pages/main/Main.vue'),
  '/app': () => import('../pages/app/MobileHome.vue'),
  '/show': () => import('../pages/show/Show.vue'),
  '/pshow': () => import('../pages/pshow/PortalPage.vue'),
  '/scshow': () => import('../pages/scshow/ScreenPage.vue'),
  '/partshow': () => import('../pages/partshow/PartShow.vue'),
  '/menu': () => import('../pages/menu/MenuPage.vue'),
  '/menu1': () => import('../pages/menu1/MenuCentre.vue'),
  '/mywork': () => import('../pages/mywork/MyWork.vue'),
  '/settings': () => import('../pages/settings/Settings.vue'),
  '/err': () => import('../pages/err/NoPermission.vue'),
  '/pop': () => import('../pages/pop/HelloWorld.vue'),
  '/usertmpshow': () => import('../pages/usertmpshow/UserComponentPage.vue'),
  '/pan': () => import('../pages/pan/ComparePage.vue'),
  '/map': () => import('../pages/map/MapPage.vue'),
  '/buflow': () => import('../pages/buflow/FlowMapPage.vue'),
  '/mailbox': () => import('../pages/mailbox/Mailbox.vue'),
  '/mailwrite': () => import('../pages/mailwrite/MailWritePage.vue'),
  '/myrec': mailFolder,
  '/mysent': mailFolder,
  '/mydraft': mailFolder,
  '/mydel': mailFolder,
  '/mailset': () => import('../pages/mailbox/Accounts.vue'),
  '/mailtemp': () => import('../pages/mailbox/Signature.vue'),
  '/sendinfo': () => import('../components/mail/SentNotice.vue'),
  '/designs': forDesigners('/designs'),
  '/mainformset': forDesigners('/mainformset'),
  '/formdesign': forDesigners('/formdesign'),
  '/index1': forDesigners('/index1'),
  '/pdesign': forDesigners('/pdesign'),
  '/partdesign': forDesigners('/partdesign'),
  '/scdesign': forDesigners('/scdesign'),
  '/help': forDesigners('/help'),
  '/usertmp': forDesigners('/usertmp'),
  '/entity': forDesigners('/entity'),
  '/css': forDesigners('/css'),
  '/codeaudit': forDesigners('/codeaudit'),
  '/workflow': forDesigners('/workflow'),
  '/buflow1': forDesigners('/buflow1'),
  '/srvrule': forDesigners('/srvrule'),
  '/etl': forDesigners('/etl'),
  '/taskflow': forDesigners('/taskflow'),
} satisfies Record<`/${ClientPage}`, PageLoader>

/**
 * The loader passes no hint of which folder was opened, so the component must learn that
 * elsewhere. This and `forDesigners` have to stay function declarations: the table above uses both
 * while it is being built, when a `const` down here would not be set yet.
 */
function mailFolder(): ReturnType<PageLoader> {
  return import('../pages/mailbox/Folder.vue')
}

/** Their table comes when one of them is opened, so that nobody else loads the names of all their files. */
function forDesigners(path: keyof typeof import('./designer-pages').designerPages): PageLoader {
  // For "/css" the first import gets the table, then the table's own "/css" loader gets the page.
  // The `import` in the parameter's type is erased and loads nothing, but makes a path that the
  // table lacks a compile error.
  return async () => (await import('./designer-pages')).designerPages[path]()
}
