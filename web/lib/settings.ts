import type { FrameHost } from './frame-host'

/**
 * What a deployment tells the client. It stands in `settings.js` beside the entry page, so that a new version of
 * the client never overwrites it; the local platform server writes that file itself.
 */
export interface DeploymentSettings {
  /** The key of the value encoding, shared with the server and the phone app: a text of 32 characters. */
  encodingKey?: string
  /** The platform server to use while the client is not served from under one. */
  devServer?: string
  /** When set, the entry page's address may name only these servers; otherwise any, if the user agrees. */
  trustedHosts?: string[]
  /** Where a phone app runs that shows this client's pages in frames without coming from this server: its origins. */
  phoneAppOrigins?: string[]
  /** Key and address of the reverse-geocoding service. */
  geokey?: string
  geocoderUrl?: string
  /** Key of the map service; without it no map script is loaded. */
  mapKey?: string
  /**
   * Where the platform server passes map requests on, below its base address: it adds the security code. A server that
   * can't do so leaves the code to the page.
   */
  mapServicePath?: string
  mapSecurityCode?: string
  /** The page library of the online document service; without it a plain stand-in shows documents. */
  documentScriptUrl?: string
  /** The page that tells designers how to get the service that compares documents. */
  compareGuideUrl?: string
  /** The pages on which three mail providers explain how to set up an account. */
  mailHelp?: Partial<Record<'tencent' | 'tencentWork' | 'netease', string>>
  /** Office documents are edited with the browser plug-in, which people have installed. */
  officePlugin?: boolean
  /** The page where WeChat asks its user for a sign-in code. */
  wxAuthorizeUrl?: string
  /** Where the page libraries of the messaging platforms lie; a page loads the one of the platform around it. */
  platformScripts?: { wx?: string; dd?: string; fs?: string }
  /** A chatbot of the company's own for the welcome page; without all of it none is loaded. */
  chatbot?: { baseUrl: string; scriptUrl: string; token: string; elementId: string }
  /**
   * The function with which an older main frame finds its windows by their id, as its pages write it, such as
   * "frame.findWindow"; without it only the frame's `volist` tells that there is one.
   */
  olderFrameWindows?: string
  /** Plays a messaging platform on an ordinary browser: "wx", "dd" or "fs". */
  fakePlatform?: string
}

interface FontLook {
  size: string
  bold: string
}

interface LabelLook {
  color: { normal: string; notnull: string; readonly: string }
  font: FontLook & { minisize?: string }
}

interface InputLook {
  font: FontLook & { minisize: string; color: string }
}

interface PageLook {
  bgcolor: string
  forecolor?: string
  margin: string
  padding: string
  headstyle?: string
}

/** The default look of forms, portals and dialogs. Readers find it on the page-wide `globalinfo`. */
export interface GlobalInfo {
  validatecode: boolean | number
  label: LabelLook
  label_mobile: LabelLook
  input: InputLook
  input_mobile: InputLook
  formstyle: PageLook
  formstyle_mobile: PageLook
  portalstyle: PageLook
  portalstyle_mobile: PageLook
  dialog: { closeposition: string; closeposition_mobile: string }
}

declare global {
  /** The page-wide settings that the entry page makes before the client starts; scripts read them too. */
  interface Window {
    zolvaSettings?: DeploymentSettings
    clientType: string
    wxdebug: boolean
    /** Asked before each sign-in; a false answer stops it. */
    userCheck: (code: string, password: string) => boolean
    globalinfo: GlobalInfo
    geokey: string
    _AMapSecurityConfig: { securityJsCode: string } | { serviceHost: string }
    /** The host that owns the window, and the main frame: the phone app, scripts and embedded pages look here. */
    activehost?: unknown
    framehost?: FrameHost
  }
}

export function settings(): DeploymentSettings {
  return window.zolvaSettings ?? {}
}
