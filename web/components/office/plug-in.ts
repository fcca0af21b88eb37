/** What the office plug-in's element in the page can do. */
export interface OfficePlugIn {
  ToolBars: boolean
  Menubar: boolean
  FileSave: boolean
  /**
   * Stated as a ban: true forbids copying, so the plain editor turns it round into mayCopy.
   */
  IsNoCopy: boolean
  /**
   * May be absent, as it is in the plain editor, so test for it before setting the user's name.
   */
  readonly activedocument?: { Application: { UserName: string; UserInitials: string } } | undefined
  OpenFromURL(address: string): void
  CreateNew(kind: string): void
  SetReadOnly(isReadOnly: boolean, password?: string): void
  EnterRevisionMode(password: string): void
  /**
   * Returns nothing: the outcome arrives later through the window function savetourl_ plus the
   * control's name.
   */
  SaveToURL(
    address: string,
    filePart: string,
    parameters: string,
    fileName: string,
    form: string,
    isUtf8: boolean,
  ): void
  /** Closes the document. */
  close(): void
  /** Closes the plug-in. */
  Close?(): void
}

export type PlugInElement = HTMLElement & OfficePlugIn

/** The element becomes the plug-in when the browser has it. */
export function isPlugIn(element: Element | null): element is PlugInElement {
  // Having this one member is the whole test; the other members are taken on trust.
  return element !== null && Reflect.get(element, 'OpenFromURL') !== undefined
}

/**
 * The first match wins and the agent is lowercased beforehand, so marks must be lower case. An
 * agent with version/4.0 chrome/120.0 safari/537.36 fits both chrome and safari, and the order
 * makes it chrome.
 */
const browsers: [name: string, marks: RegExp][] = [
  ['ie', /msie|trident.*rv:/],
  ['firefox', /firefox\/[\d.]/],
  ['opera', /opera.*version\//],
  ['chrome', /chrome\/[\d.]/],
  ['safari', /version\/.*safari/],
]

/**
 * The callback names must equal those the editor puts on window: doc gives savetourl_doc. As a
 * function it reads installer when called, so that constant may stand below.
 */
const common = (name: string) => ({
  type: 'application/ntko-plug',
  clsid: '{A64E3073-2016-4baf-A89D-FFE1FAA10EC0}',
  codebase: installer,
  foronsavetourl: `savetourl_${name}`,
  forondocumentopened: `documentopened_${name}`,
  foronpublishashtmltourl: 'ntkopublishashtml',
  foronpublishaspdftourl: 'ntkopublishaspdf',
  foronsaveasotherformattourl: 'ntkosaveasotherurl',
  width: '100%',
})

export const installer = '../officecontrol/OfficeControl.cab#version=6.0.1.0'

/** How the plug-in's element is written in this browser; nothing where there is no plug-in. */
export function plugInElement(
  name: string,
  userAgent = navigator.userAgent,
): { attributes: Record<string, string>; missing: string } | undefined {
  const browser = browsers.find(([, marks]) => marks.test(userAgent.toLowerCase()))?.[0]
  if (browser === 'chrome') {
    return {
      attributes: { ...common(name), height: '100%', _isuseutf8url: '-1', _isuseutf8data: '-1' },
      missing: '尚未安装NTKO Web Chrome跨浏览器插件',
    }
  }
  // Recognised browsers without a plug-in and unknown agents end alike here.
  if (browser !== 'firefox') return undefined
  return { attributes: { ...common(name), height: '800px' }, missing: '尚未安装NTKO Web FireFox跨浏览器插件' }
}
