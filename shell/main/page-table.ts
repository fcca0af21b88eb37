/*
 * Ties page paths to their titles, options and code, and says which of them are tabs. `main.ts`
 * hands both tables to `startPages`. Components are given as import functions, so a page's code
 * isn't loaded with the table. `main.ts` calls them all once the app is idle, to have the pages at
 * hand without a connection.
 */
import type { PageEntry, TabEntry } from '@shell/kit/pages'

/**
 * Spread into the five entries that `tabTable` lists. `pages/home` sets the flag itself, as it is
 * no tab.
 */
const tab = { backQuits: true }
/**
 * Shared by the two lists that can be filtered, messages and work.
 */
const filter = { icon: 'filter-o', label: '过滤' }
const more = { icon: 'ellipsis', label: '更多' }

/** Pages are opened by these paths. */
export const pageTable: Record<string, PageEntry> = {
  'pages/home': { title: '系统登录', backQuits: true, component: () => import('@shell/pages/home/Home.vue') },
  'pages/im/msglist': { title: '会话列表', component: () => import('@shell/pages/idle/MsgList.vue') },
  'pages/policy': { title: '内容查看', component: () => import('@shell/pages/policy/Policy.vue') },
  'pages/index/mylocation': {
    title: '打卡记录',
    component: () => import('@shell/pages/attendance/MyLocation.vue'),
  },
  'pages/appset': { title: '参数设定', component: () => import('@shell/pages/appset/AppSet.vue') },
  'pages/index/docheck': {
    title: '考勤打卡',
    component: () => import('@shell/pages/attendance/DoCheck.vue'),
  },
  'pages/index/webshow': {
    title: '',
    button: more,
    // The import path has to stay a literal string, here as elsewhere, for the bundler to find the
    // page and split it off.
    component: () => import('@shell/pages/webshow/WebShow.vue'),
  },
  'pages/index/aaa': { title: '', component: () => import('@shell/pages/idle/Groups.vue') },
  'pages/index/message': {
    title: '消息通知',
    ...tab,
    isList: true,
    pull: true,
    button: filter,
    // `lifecycle.ts` names this path too: it carries the unread badge, and tapped notices whose
    // title isn't about work lead here. Change both together.
    component: () => import('@shell/pages/message/Message.vue'),
  },
  'pages/index/printset': { title: '', component: () => import('@shell/pages/printset/PrintSet.vue') },
  'pages/index/index': {
    title: '功能导航',
    ...tab,
    pull: true,
    // Can be pulled, but isn't marked as a list, unlike the tabs for messages, contacts and work.
    component: () => import('@shell/pages/apps/Apps.vue'),
  },
  'pages/index/profile': {
    title: '个人中心',
    ...tab,
    component: () => import('@shell/pages/profile/Profile.vue'),
  },
  'pages/index/funshow': { title: '功能列表', component: () => import('@shell/pages/apps/FunShow.vue') },
  'pages/index/pwdedit': { title: '密码修改', component: () => import('@shell/pages/pwdedit/PwdEdit.vue') },
  'pages/index/version': { title: '版本信息', component: () => import('@shell/pages/version/Version.vue') },
  'pages/lock': { title: '锁屏', component: () => import('@shell/pages/idle/Lock.vue') },
  'pages/index/scancode': { title: '扫码', component: () => import('@shell/pages/idle/ScanCode.vue') },
  'pages/contact/index': {
    title: '通讯录',
    ...tab,
    isList: true,
    pull: true,
    component: () => import('@shell/pages/contact/Contact.vue'),
  },
  'pages/mywork/index': {
    title: '工作',
    ...tab,
    isList: true,
    pull: true,
    button: filter,
    // The path is repeated in `lifecycle.ts`, which puts the count of waiting work on this tab and
    // opens it for notices with one of the `workTitles`.
    component: () => import('@shell/pages/mywork/MyWork.vue'),
  },
  'pages/mywork/show': { title: '工作', component: () => import('@shell/pages/mywork/Show.vue') },
  'pages/mywork/filter': { title: '过滤条件', component: () => import('@shell/pages/mywork/Filter.vue') },
  'pages/index/submenu': { title: '功能菜单', component: () => import('@shell/pages/apps/SubMenu.vue') },
  'pages/contact/myinfo': { title: '详细信息', component: () => import('@shell/pages/contact/MyInfo.vue') },
  'pages/index/location': {
    title: '我的位置',
    component: () => import('@shell/pages/attendance/Location.vue'),
  },
  'pages/index/userform/userform': {
    title: '',
    component: () => import('@shell/pages/userform/UserForm.vue'),
  },
  'pages/components/forminput': { title: '', component: () => import('@shell/pages/userform/FormInput.vue') },
  'pages/im/chat': { title: '会话', component: () => import('@shell/pages/idle/Chat.vue') },
}

/**
 * Each path must also be a key of `pageTable`. The compiler doesn't check this, because those keys
 * are typed as plain strings, so a misspelt one shows only when the app runs. A new tab needs an
 * entry in both tables, with `...tab` in the page's own.
 */
export const tabTable: TabEntry[] = [
  { path: 'pages/mywork/index', label: '工作', icon: 'todo-list-o', activeIcon: 'todo-list' },
  { path: 'pages/index/index', label: '应用', icon: 'apps-o', activeIcon: 'wap-nav' },
  { path: 'pages/index/message', label: '消息', icon: 'chat-o', activeIcon: 'chat' },
  { path: 'pages/contact/index', label: '通讯录', icon: 'friends-o', activeIcon: 'friends' },
  { path: 'pages/index/profile', label: '我的', icon: 'contact-o', activeIcon: 'contact' },
]
