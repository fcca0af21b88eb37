/*
 * Adapts Feishu's callbacks to the promises of Platform. Signing goes through h5sdk, scanning and
 * locating through tt, so both objects must be in the page before the adapter is made.
 */
import type { Platform } from './platform'

interface Outcome<Result> {
  success: (result: Result) => void
  fail: (error: unknown) => void
}

/** What the client uses of Feishu's two page objects. */
export interface FeishuSetup {
  config(options: {
    appId: string
    timestamp: number
    nonceStr: string
    signature: string
    url: string
    jsApiList: readonly string[]
    locale: string
    onSuccess: () => void
    onFail: (error: unknown) => void
  }): void
}

export interface FeishuPage {
  scanCode(options: Outcome<unknown>): void
  getLocation(
    options: { type: 'gcj02'; timeout: number; cacheTimeout: number; accuracy: 'best' } & Outcome<{
      latitude: number
      longitude: number
    }>,
  ): void
}

declare global {
  interface Window {
    h5sdk?: FeishuSetup
    tt?: FeishuPage
  }
}

export function feishu(setup: FeishuSetup, page: FeishuPage): Platform {
  return {
    config({ signature, url, calls, onReady, onError }) {
      // The company id goes in as the app id. The signature keeps its timestamp as text, while a
      // number is wanted here: "1" becomes 1, and an empty one 0.
      setup.config({
        appId: signature.corpId,
        timestamp: Number(signature.timeStamp),
        nonceStr: signature.nonceStr,
        signature: signature.signature,
        url,
        jsApiList: calls,
        locale: 'zh-CN',
        onSuccess: () => onReady?.(),
        onFail: onError,
      })
    },
    scan: () => new Promise((success, fail) => page.scanCode({ success, fail })),
    locate: () =>
      new Promise((success, fail) => {
        page.getLocation({
          type: 'gcj02',
          timeout: 5,
          cacheTimeout: 30,
          accuracy: 'best',
          // Renames the fields to those of Coordinates: latitude 39.9 and longitude 116.4 become
          // lat 39.9 and lng 116.4.
          success: ({ latitude, longitude }) => success({ lat: latitude, lng: longitude }),
          fail,
        })
      }),
  }
}
