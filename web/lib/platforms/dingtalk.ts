/*
 * Wraps DingTalk's page object, which reports through callbacks, in the promise-based form that
 * the client uses for this platform. Each question becomes one promise, settled by the success or
 * the failure callback of its call. Nothing is kept between calls, and the page object is passed
 * in, so the wrapper itself never looks for `window.dd`.
 */
import type { Signature } from '@common/wire/platform'
import type { DingTalk } from './platform'

interface Outcome<Result> {
  onSuccess: (result: Result) => void
  onFail: (error: unknown) => void
}

interface DingTalkPosition {
  latitude: number
  longitude: number
  address?: string
  province?: string
  city?: string
  road?: string
}

interface PictureChoice {
  compression: boolean
  multiple: boolean
  max: number
  quality: number
  resize: number
  stickers: { time: string }
}

/** What the client uses of DingTalk's page object. */
export interface DingTalkPage {
  ready(then: () => void): void
  error(then: (error: unknown) => void): void
  config(options: Signature & { jsApiList: readonly string[] }): void
  runtime: {
    permission: { requestAuthCode(options: { corpId: string } & Outcome<{ code: string }>): void }
  }
  biz: {
    util: {
      scan(options: { type: 'all' } & Outcome<{ text: string }>): void
      uploadImage(options: PictureChoice & Outcome<string[]>): void
      uploadImageFromCamera(options: PictureChoice & Outcome<string[]>): void
    }
    navigation: { setTitle(options: { title: string }): void; close(options: object): void }
  }
  device: {
    geolocation: {
      get(
        options: {
          targetAccuracy: number
          coordinate: 1
          withReGeocode: boolean
          useCache: boolean
        } & Outcome<DingTalkPosition>,
      ): void
    }
  }
}

declare global {
  interface Window {
    dd?: DingTalkPage
  }
}

export function dingtalk(page: DingTalkPage): DingTalk {
  return {
    ready: () => new Promise((done) => page.ready(done)),
    config({ signature, calls, onReady, onError }) {
      // The handler is registered before `config` runs, so that an error raised by the
      // configuration finds it.
      page.error(onError)
      page.config({ ...signature, jsApiList: calls })
      // Runs as soon as the configuration is handed over, without waiting for `page.ready`;
      // `ready` above is the way to wait for that.
      onReady?.()
    },
    authCode: (corpId) =>
      new Promise((resolve, onFail) => {
        // The promise's reject function is named `onFail` so that it can be passed on under the
        // name the page object expects.
        page.runtime.permission.requestAuthCode({ corpId, onSuccess: ({ code }) => resolve(code), onFail })
      }),
    setTitle: (title) => page.biz.navigation.setTitle({ title }),
    close: () => page.biz.navigation.close({}),
    uploadImages: (cameraOnly, stamp) =>
      new Promise((onSuccess, onFail) => {
        // Both ways of uploading share these settings, and `stamp` is the text of the time
        // sticker. They differ in the operation called, in `multiple` and in `max`.
        const choice = { compression: true, quality: 50, resize: 50, stickers: { time: stamp } }
        if (cameraOnly)
          page.biz.util.uploadImageFromCamera({ ...choice, multiple: false, max: 3, onSuccess, onFail })
        else page.biz.util.uploadImage({ ...choice, multiple: true, max: 5, onSuccess, onFail })
      }),
    scan: () =>
      new Promise((resolve, onFail) => {
        page.biz.util.scan({ type: 'all', onSuccess: ({ text }) => resolve(text), onFail })
      }),
    locate: () =>
      new Promise((resolve, onFail) => {
        page.device.geolocation.get({
          targetAccuracy: 200,
          coordinate: 1,
          withReGeocode: true,
          useCache: true,
          // The defaults keep "undefined" out of the name: 浙江省, 杭州市 and 文三路 give "浙江省 杭州市文三路", and
          // with all three missing a single space is left. `address` is set even when DingTalk
          // sends none, and `getLocation` tests only for its presence, so a position from here
          // goes straight to the caller and the geocoder is not asked.
          onSuccess: ({ latitude, longitude, address = '', province = '', city = '', road = '' }) =>
            resolve({ lat: latitude, lng: longitude, address, name: `${province} ${city}${road}` }),
          onFail,
        })
      }),
  }
}
