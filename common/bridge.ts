/** The messages that a page posts to the phone app around it, and the answers that come back. */

/** The phone app does these itself; a message of any other kind only has its `call` run. */
export const appMessageKinds = {
  openWindow: 'zolva_newwin',
  callParent: 'zolva_callparent',
  setReference: 'zolva_referset',
  close: 'zolva_close',
  openDocument: '文档',
  approved: 'very',
  takePhoto: '拍照',
  scan: '扫码',
  readInvoice: '发票',
  playSound: '提示音',
  vibrate: '震动',
  pickVideo: '视频',
  recordVideo: '拍摄视频',
  passwordChanged: 'pwdchanged',
  askToken: 'zolva_token',
} as const

export interface AppMessage<Data = unknown> {
  type: string
  data?: Data
  /** Work for the phone app: script text, or a function without parameters that speaks of `app` and `data`. */
  call: string | ((...values: never[]) => unknown)
}

/** Calls a method of the other open form pages. A list holds one argument each. */
export interface AppParentCall {
  method: string
  para?: unknown
}

export interface AppReferSetRequest {
  data: {
    appdata: unknown
    appfilterdata: unknown
    appbodydata: { rowcount: number; rowindex: number; gridname: string; data: unknown[] }
  }
  optype: 'setrefervalue'
}

/** A form to open in a page of its own. */
export interface AppWindowRequest {
  formid: string
  title: string
  formpara: Record<string, unknown>
}

export interface AppUploadRequest {
  url: string
  type?: 'canmera' | 'photo'
  /** The page-wide name of the `AppFileReceiver`. */
  keyobj: string
  /** How many files are wanted at most; without it the phone app decides. */
  count?: number
}

/** A file that the phone app uploads by itself. */
export interface AppFile {
  /** By which the server knows the upload. */
  id: string
  name: string
}

/** What the phone app calls for an `AppUploadRequest`. */
export interface AppFileReceiver {
  /** Right after the choice: these are on their way now. Older apps don't call it. */
  takeChosen(files: AppFile[]): void
  /** The server's reply to one upload, or an `AppFileFailure`, as text. Older apps don't name the file. */
  getAppFiles(text: string, id?: string): void
}

/** Why a file did not arrive. */
export interface AppFileFailure {
  bsuc: false
  msg: string
  /** The app has asked its user, who goes on without it. Older apps don't say so. */
  givenup?: true
}

/**
 * Work that the client itself sends along. It is text because a build renames what is inside a function. The phone
 * app makes "$fun$()" the head of a function of `app`, its kit, and `data`, and runs it with its page as `this`.
 */
export const appCalls = {
  none: '$fun$(){}',
  openDocument: `$fun$(){
    app.downloadFile({
      url: data,
      success: (file) => app.openDocument({ filePath: file.tempFilePath, showMenu: true })
    })
  }`,
  approved: `$fun$(){
    app.$emit('refreshdbbyvery', {})
    app.navigateBack()
    this.msg(data || '审批处理完毕', '1')
  }`,
  reloadTasks: `$fun$(){ app.$emit('refreshdbbyvery', {}) }`,
  passwordChanged: `$fun$(){ app.$emit('pwdchanged', data) }`,
} as const

/** JSON text in which functions travel as script text with "$fun$" in place of their first "function". */
export function serialize(value: unknown): string {
  return JSON.stringify(value, (_name, item: unknown) => (typeof item === 'function' ? callText(item) : item))
}

/** Only a plain `function (…)` can travel as it stands; any other spelling is called by one that can. */
function callText(work: object): string {
  const source = String(work)
  if (/^function\s*\(/.test(source)) return source.replace('function', '$fun$$')
  const standsAlone = /^(async\s*)?(function\b|\(|[^\s(){}]+\s*=>)/.test(source)
  const callable = standsAlone ? `(${source})` : `Object.values({${source}})[0]`
  return `$fun$(){return ${callable}.apply(this,arguments)}`
}

/**
 * In a browser the phone app shows pages in inline frames of this name. That tells a page where the app around it begins
 * before any script of either has run.
 */
export const phoneViewName = 'zolva-phone-view'

/** Has a page run a function of one of its page-wide objects: what the phone app sends to a page of another origin. */
export interface PageCall {
  object: string
  member: string
  args: unknown[]
}

/** The page-wide object by which the phone app speaks with a page of the client. */
export const phonePageObject = 'zolvaPhonePage'

export interface PhonePage {
  /**
   * Apart from files that the app is sending. "saving": something that the user has begun is under way, and the answer may
   * be another one in a moment.
   */
  holdsUnsaved(): boolean | 'saving'
  /** What was under way when the page last said "saving" has failed, so the user has something to read. */
  hasFailed(): boolean
  /** Closes the newest dialog or drawer, as the Back button does; false when none is open. */
  closeNewest(): boolean
  /** The server can be reached again. */
  reconnected(): boolean
  /** The app can't renew the session: the page looks after it, and has its user sign in. */
  sessionLost(): void
  /** The answer to `askToken`: a token that signs the app's user on, or an empty text when there is none. */
  takeToken(userinfo: string): void
}
