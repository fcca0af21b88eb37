/*
 * Turns WeChat's callbacks into the promises that the client awaits, keeping no state of its own.
 * Scanning, locating and the picture calls settle once WeChat reports success or failure. Pictures
 * take two steps: chooseImages gives local ids, and uploadImage exchanges one of them for a server
 * id.
 */
import type { WeChat } from './platform'

interface Outcome<Result> {
  success: (result: Result) => void
  fail: (error: unknown) => void
}

/** What the client uses of WeChat's page object. */
export interface WeChatPage {
  config(options: {
    debug: boolean
    appId: string
    timestamp: string
    nonceStr: string
    signature: string
    jsApiList: readonly string[]
  }): void
  ready(then: () => void): void
  error(then: (error: unknown) => void): void
  scanQRCode(options: { needResult: 1 } & Outcome<{ resultStr: string }>): void
  getLocation(options: { type: 'gcj02' } & Outcome<{ latitude: number; longitude: number }>): void
  previewFile(file: { url: string; name: string; size: string | undefined }): void
  chooseImage(
    options: { count: number; sizeType: string[]; sourceType: string[] } & Outcome<{ localIds: string[] }>,
  ): void
  uploadImage(options: { localId: string; isShowProgressTips: 1 } & Outcome<{ serverId: string }>): void
}

declare global {
  interface Window {
    wx?: WeChatPage
  }
}

export function wechat(page: WeChatPage): WeChat {
  return {
    config({ signature, calls, onReady, onError }) {
      page.config({
        debug: window.wxdebug,
        appId: signature.corpId,
        timestamp: signature.timeStamp,
        nonceStr: signature.nonceStr,
        signature: signature.signature,
        jsApiList: calls,
      })
      // This handler stays registered and may be called more than once, long after config has
      // returned.
      page.error(onError)
      if (onReady) page.ready(onReady)
    },
    scan: () =>
      new Promise((success, fail) => {
        // With needResult 1 WeChat hands the text to the page instead of acting on it itself.
        page.scanQRCode({ needResult: 1, success: (result) => success(result.resultStr), fail })
      }),
    locate: () =>
      new Promise((success, fail) => {
        // Feishu is asked for gcj02 too, so positions from both can be compared. Plain GPS
        // coordinates in China would lie some hundred metres off.
        page.getLocation({
          type: 'gcj02',
          success: ({ latitude, longitude }) => success({ lat: latitude, lng: longitude }),
          fail,
        })
      }),
    previewFile: (file) => page.previewFile(file),
    chooseImages: (cameraOnly) =>
      new Promise((success, fail) => {
        page.chooseImage({
          count: 9,
          sizeType: ['original', 'compressed'],
          sourceType: cameraOnly ? ['camera'] : ['album', 'camera'],
          success: ({ localIds }) => success(localIds),
          fail,
        })
      }),
    // Takes a single id, so several pictures need one call each.
    uploadImage: (localId) =>
      new Promise((success, fail) => {
        page.uploadImage({
          localId,
          isShowProgressTips: 1,
          success: ({ serverId }) => success(serverId),
          fail,
        })
      }),
  }
}
