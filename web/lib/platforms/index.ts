/*
 * Brings the platform functions of this folder under one import path, and adds a WeChat message
 * that goes out through the server instead of the platform object in the page.
 */
import { getSysRemotData } from '../request/script-forms'

export { knowCorporation } from './corporation'
export { mobile } from './mobile'
export { errorText, openPlatform } from './platform'
export { clientAddress, configure, ddready, getWxInfo, jsconfig } from './setup'
export { bindingAddress, ddconfig } from './sign-on'
export { addDdConfig, getDdConfig } from './stored-configs'

/** Has the server send a user a message in WeChat. */
export function sendWxMsg(usercode: string, text: string, onReply?: (reply: unknown) => void): void {
  getSysRemotData({ type: 'SendWxMessage', method: 'post' }, { usercode, msg: text }, onReply)
}
