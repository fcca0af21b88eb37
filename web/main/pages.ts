import type { Component } from 'vue'

export type PageLoader = () => Promise<{ default: Component }>

/**
 * Pages by the path that opens them; a path missing here shows the "not built yet" page. The build reads this table
 * too: the entry page asks for a page's files before the client has started.
 */
export const pages: Record<string, PageLoader> = {
  '/login': () => import('../pages/login/Login.vue'),
  '/err': () => import('../pages/err/NoPermission.vue'),
  '/pop': () => import('../pages/pop/HelloWorld.vue'),
  '/usertmpshow': () => import('../pages/usertmpshow/UserComponentPage.vue'),
}

export const notBuilt: PageLoader = () => import('../pages/notbuilt/NotBuilt.vue')
