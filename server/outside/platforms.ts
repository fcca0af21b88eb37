/*
 * Serves pages opened inside a messaging platform: it hands out ids, signs the page's address,
 * signs people on and sends messages to colleagues. Two operations share the signature;
 * sysrun_getwxinfo adds the sign-on when a WeChat page brings a code and nobody is signed in yet.
 * That path goes from the code over the visitor's cookie to a person, or to a ticket for signing
 * in by password.
 */
import { createHash, randomBytes } from 'node:crypto'
import { say, typed } from '../../common/sentence'
import { hasColleague } from '../company/colleagues'
import { sendMessage } from '../core/messages'
import { operation, refuse, remark, required, requiredLongText, text } from '../core/operation'
import type { CallContext, User } from '../core/operation'
import { countWritten } from '../core/quota'
import { issueTicket, personOfWeChatUser, takeTicket, visitorCookie } from './wechat-users'

/** The messaging platforms are not at hand: ids and tickets are samples, the signature is made as they ask. */
const sample = { corpId: 'sample-corp', appId: 'sample-app', agentId: '1000001', ticket: 'sample-ticket' }

export const platformOperations = [
  operation('sysrun_getcorpid', { fields: { fw: text }, right: 'open' }, () => ({
    wxcorpid: sample.corpId,
    ddcorpid: sample.corpId,
    appid: sample.appId,
  })),
  operation(
    'sysrun_jsconfig',
    { fields: { url: requiredLongText, mtype: text, agentid: text, fw: text }, right: 'open' },
    ({ url, agentid, fw }, { now }) => sign(url, agentid, fw, now),
  ),
  operation(
    'sysrun_getwxinfo',
    { fields: { url: requiredLongText, mtype: text, code: text, agentid: text, fw: text }, right: 'open' },
    ({ url, mtype, code, agentid, fw }, context) => ({
      ...sign(url, agentid, fw, context.now),
      ...(mtype === 'wx' && code && !context.user ? signOnInWeChat(code, context) : {}),
    }),
  ),
  operation(
    'SendWxMessage',
    { fields: { usercode: required, msg: remark }, right: 'user', changes: 'once' },
    ({ usercode, msg }, { db, user, now }) => {
      // An empty message passes the field check, so it has to be caught here.
      if (!msg) refuse('消息内容为空')
      if (!hasColleague(db, usercode)) refuse(say`用户[${typed(usercode)}]不存在`)
      // Counted in bytes, not characters: a Chinese character usually takes three. This comes
      // before sending, so a refusal by the count leaves nothing sent.
      countWritten(user.code, now, Buffer.byteLength(msg))
      sendMessage(db, now, { person: usercode, title: say`来自${typed(user.name)}的消息`, body: msg })
    },
  ),
]

/** Signs a known WeChat user on; others get a ticket with which they sign in once by their password. */
function signOnInWeChat(ticket: string, { db, now, cookie, signIn }: CallContext<User | undefined>) {
  const visitor = cookie(visitorCookie)
  // The code must be taken before the person is looked up: a cookie alone signs nobody on.
  if (!takeTicket(db, 'code', { ticket, visitor }, now)) refuse('微信授权已失效，请重新打开页面')
  const person = personOfWeChatUser(db, visitor)
  if (person) return { opercode: person, info: signIn(person) }
  // The page tells the outcomes apart by their fields: opercode and info for a known person,
  // tologin and openid for others.
  return { tologin: '1', openid: issueTicket(db, 'openid', visitor, now) }
}

function sign(url: string, agentId: string, officialAccount: string, now: Date) {
  // The platform counts in seconds, while getTime gives milliseconds.
  const timeStamp = String(Math.floor(now.getTime() / 1000))
  const nonceStr = randomBytes(8).toString('hex')
  // The platform hashes the same text to compare, so the alphabetical order, the names in lower
  // case and the unencoded address must stay. The time and the nonce must be the very values
  // returned below.
  const signed = `jsapi_ticket=${sample.ticket}&noncestr=${nonceStr}&timestamp=${timeStamp}&url=${url}`
  return {
    agentId: agentId || sample.agentId,
    corpId: officialAccount === '1' ? sample.appId : sample.corpId,
    timeStamp,
    nonceStr,
    signature: createHash('sha1').update(signed).digest('hex'),
  }
}
