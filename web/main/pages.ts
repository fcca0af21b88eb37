import type { Component } from 'vue'

export type PageLoader = () => Promise<{ default: Component }>

/**
 * Pages by the path that opens them; a path missing here shows the "not built yet" page. The build reads this table
 * too: the entry page asks for a page's files before the client has started.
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
  '/mainformset': () => import('../pages/mainformset/MainFormSet.vue'),
  '/app': () => import('../pages/app/MobileHome.vue'),
  '/show': () => import('../pages/show/Show.vue'),
  '/menu': () => import('../pages/menu/MenuPage.vue'),
  '/menu1': () => import('../pages/menu1/MenuCentre.vue'),
  '/settings': () => import('../pages/settings/Settings.vue'),
  '/err': () => import('../pages/err/NoPermission.vue'),
  '/pop': () => import('../pages/pop/HelloWorld.vue'),
  '/usertmpshow': () => import('../pages/usertmpshow/UserComponentPage.vue'),
  '/pan': () => import('../pages/pan/ComparePage.vue'),
  '/map': () => import('../pages/map/MapPage.vue'),
  '/formdesign': () => import('../pages/formdesign/FormDesignPage.vue'),
  '/index1': () => import('../pages/formdesign/FormDesignPage.vue'),
  '/help': () => import('../pages/help/HelpPage.vue'),
  '/usertmp': () => import('../pages/usertmp/UserComponentDesigner.vue'),
  '/entity': () => import('../pages/entity/EntityPage.vue'),
  '/css': () => import('../pages/css/StyleSheetPage.vue'),
  '/codeaudit': () => import('../pages/codeaudit/AuditPage.vue'),
}

export const notBuilt: PageLoader = () => import('../components/shared/notbuilt/NotBuilt.vue')
