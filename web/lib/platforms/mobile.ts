import { browserType } from '../environment'

/** What this page knows of the messaging platform around it; user scripts read it too. */
const record = {
  /** WeChat's own page object; empty outside WeChat. */
  get wx(): object {
    return (browserType() === 'wx' && window.wx) || {}
  },
  /** DingTalk's own page object; empty outside DingTalk. */
  get dd(): object {
    return window.dd ?? {}
  },
  wxready: false,
  ddready: false,
  wxcorpid: '',
  ddcorpid: '',
  /** The app id of the company's official account in WeChat. */
  appid: '',
  /** A WeChat user whom the server does not know yet. */
  openid: '',
  /** "1" on a page that was opened from an official account. */
  wxfw: '',
}

export function mobile(): typeof record {
  return record
}
