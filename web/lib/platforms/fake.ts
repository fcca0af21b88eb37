/*
 * Answers the calls of WeChat, DingTalk and Feishu with fixed samples or plain browser functions,
 * so that no platform library has to be loaded. The given name only decides the shape of what scan
 * and locate return.
 */
import type { DingTalk, PlatformName, WeChat } from './platform'

/** Plays a messaging platform on an ordinary browser: for trying, developing and testing. */
export function fakePlatform(name: PlatformName): WeChat & DingTalk {
  return {
    ready: async () => {},
    config: ({ onReady }) => onReady?.(),
    authCode: async () => 'demo',
    setTitle: (title) => void (document.title = title),
    close: () => window.close(),
    async scan() {
      const text = window.prompt('扫码内容', '6901234567892')
      // An empty entry still counts as a scan; only cancelling gives null.
      if (text === null) throw new Error('扫码已取消')
      return name === 'fs' ? { result: text } : text
    },
    async locate() {
      const here = { lat: 39.918, lng: 116.397 }
      return name === 'dd' ? { ...here, name: '示例位置', address: '示例地址' } : here
    },
    chooseImages: async () => ['demo'],
    uploadImage: async (picture) => picture,
    uploadImages: async () => ['demo'],
    previewFile: ({ url }) => void window.open(url, '_blank', 'noopener'),
  }
}
