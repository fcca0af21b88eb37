import type { Signature } from '@common/wire/platform'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import { loadScript } from '../page/load-script'
import { settings } from '../settings'

export interface PlatformSetup {
  signature: Signature
  /** The address that was signed. */
  url: string
  /** The names of the calls that the page wants to use. */
  calls: readonly string[]
  onReady?: () => void
  /** May be called at any later time too. */
  onError: (error: unknown) => void
}

export interface Coordinates {
  lat: number
  lng: number
}

export interface Place extends Coordinates {
  name: string
  address: string
}

/** What the client uses of a messaging platform. */
export interface Platform {
  config(setup: PlatformSetup): void
  /** WeChat and DingTalk give the scanned text, Feishu a record. */
  scan(): Promise<unknown>
  /** DingTalk names the place itself. */
  locate(): Promise<Coordinates | Place>
}

export interface WeChat extends Platform {
  /** Lets the user pick up to nine pictures, or take one, and gives their names within WeChat. */
  chooseImages(cameraOnly: boolean): Promise<string[]>
  /** Sends a chosen picture to WeChat's server and gives the id under which others can get it. */
  uploadImage(name: string): Promise<string>
  previewFile(file: { url: string; name: string; size: string | undefined }): void
}

export interface DingTalk extends Platform {
  /** Lets the user pick up to five pictures, or take one, and gives the addresses where DingTalk keeps them. */
  uploadImages(cameraOnly: boolean, stamp: string): Promise<string[]>
  /** Settles when DingTalk can be called. */
  ready(): Promise<void>
  authCode(corpId: string): Promise<string>
  setTitle(title: string): void
  /** Leaves the page. */
  close(): void
}

export interface Platforms {
  wx: WeChat
  dd: DingTalk
  fs: Platform
}

export type PlatformName = keyof Platforms

const makers: { [Name in PlatformName]: () => Promise<Platforms[Name]> } = {
  wx: async () => (await import('./wechat')).wechat(await pageObject('wx', () => window.wx)),
  dd: async () => (await import('./dingtalk')).dingtalk(await pageObject('dd', () => window.dd)),
  fs: async () => {
    const { feishu } = await import('./feishu')
    return feishu(await pageObject('fs', () => window.h5sdk), await pageObject('fs', () => window.tt))
  },
}

/** The platform around the page, or the one that the settings have played. */
export async function openPlatform<Name extends PlatformName>(name: Name): Promise<Platforms[Name]> {
  if (settings().fakePlatform === name) return (await import('./fake')).fakePlatform(name)
  return makers[name]()
}

/** Some platforms put their object into the page themselves, others want their library loaded. */
async function pageObject<Found>(name: PlatformName, find: () => Found | undefined): Promise<Found> {
  const script = settings().platformScripts?.[name]
  if (!find() && script) await loadScript(script)
  const found = find()
  if (!found) throw new Error(asText(say`页面缺少平台接口(${name})，请检查设置 platformScripts`))
  return found
}

/** Platforms report errors as records. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : JSON.stringify(error)
}
