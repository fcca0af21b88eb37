import { say } from '../../common/sentence'
import { longestAddress, mostFields, textOf } from '../core/call'
import {
  bare,
  operation,
  RawReply,
  rawText,
  record,
  refuse,
  Refused,
  requiredLongText,
  text,
  type CallContext,
} from '../core/operation'
import { createTurns } from '../core/turns'
import { fetchOutside, type OutsideOptions, type OutsideRequest } from './fetch'

const methods = ['get', 'post', 'put']
const formType = 'application/x-www-form-urlencoded'

/** Of other servers, which are held in memory. */
const longAnswers = createTurns({ atOnce: 4, forOne: 1 })

interface Call {
  url: string
  method: string
  query?: Record<string, unknown> | string
  /** A record goes out as `bodyForm` says, a text as it is. */
  body?: Record<string, unknown> | string
  bodyForm?: 'form' | 'json'
}

/** What is only read there is asked for anew each time. */
const changed = (method: string) => (!method || method.toLowerCase() === 'get' ? undefined : 'once')

export const relayOperations = [
  // Something to ask for those who try out a data set.
  operation('echo', { right: 'user', plain: true, takesRest: true }, (_, { rest }) => bare({ data: [rest] })),
  operation(
    'GetContentFromUrl',
    {
      fields: { url: requiredLongText, para: rawText, method: text },
      right: 'user',
      plain: true,
      bodyLimit: 20 * 1024 * 1024,
      changes: ({ method }: { method: string }) => changed(method),
    },
    ({ url, para, method }, context) =>
      call({ url, method, ...(changed(method) ? { body: para } : { query: readQuery(para) }) }, context),
  ),
  operation(
    'callwebapi',
    {
      fields: { data: record },
      right: 'user',
      changes: ({ data }: { data: Record<string, unknown> }) => changed(textOf(data.method)),
    },
    ({ data }, context) =>
      call(
        {
          url: textOf(data.url),
          method: textOf(data.method),
          query: asRecord(data.urlpara),
          body: typeof data.formdata === 'string' ? data.formdata : asRecord(data.formdata),
          bodyForm: data.posttype === 'form' ? 'form' : 'json',
        },
        context,
      ),
  ),
]

async function call(request: Call, context: CallContext): Promise<RawReply> {
  const method = request.method.toLowerCase() || 'get'
  if (!methods.includes(method)) return refuse(say`不支持请求方式 ${request.method}`)
  if (request.url.length > longestAddress || !URL.canParse(request.url)) return refuse('请求地址无效')
  const url = new URL(request.url)
  const { body: query } = bodyOf(request.query, 'form')
  if (query.length > longestAddress) refuse('请求地址太长')
  // What the address holds already stays letter for letter.
  if (query) url.search += (url.search && '&') + query

  // This server's own operations read forms.
  const own = context.own(url, {
    method: method === 'get' ? 'GET' : 'POST',
    ...(method === 'get' ? {} : bodyOf(request.body, 'form')),
  })
  if (own) return own

  const takeMemory = () => context.takeTurn(longAnswers)
  if (!changed(method)) {
    const options = { signal: context.hangUp(), whenLarge: takeMemory }
    return textReply(await ask(url, { method: 'GET' }, context, options))
  }
  const sent = { method: method.toUpperCase(), ...bodyOf(request.body, request.bodyForm ?? 'json') }
  try {
    // The caller may hang up: what has gone out is done there, and the answer is for the repeat.
    const whenLarge = () => takeMemory().catch(() => undefined)
    return textReply(await ask(url, sent, context, { whenLarge }))
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    // As a text, or a repeat would have it done once more: who refuses or answers late may have done it.
    return textReply(JSON.stringify({ bsuc: false, msg: error.message, ...error.rest }))
  }
}

async function ask(
  url: URL,
  request: OutsideRequest,
  { settings }: CallContext,
  options: Omit<OutsideOptions, 'hosts'>,
): Promise<string> {
  const { status, text } = await fetchOutside(url, request, { hosts: settings.relayHosts, ...options })
  return status < 400 ? text : refuse(say`${url.host} 应答错误 ${status}`, { result: text })
}

/** Never as markup: the text would run in a page of this server. */
const textReply = (body: string) =>
  new RawReply(body, {
    'content-type': 'text/plain; charset=utf-8',
    'x-content-type-options': 'nosniff',
  })

/** The caller's record as JSON text, or a query as it is. */
function readQuery(para: string): Record<string, unknown> | string {
  if (para.length > longestAddress) refuse('请求地址太长')
  try {
    return asRecord(JSON.parse(para))
  } catch {
    return para
  }
}

function bodyOf(body: Call['body'] = {}, form: 'form' | 'json') {
  if (typeof body === 'string') {
    const isJson = /^\s*[[{]/.test(body)
    return { body, contentType: isJson ? 'application/json' : formType }
  }
  return form === 'json'
    ? { body: JSON.stringify(body), contentType: 'application/json' }
    : { body: new URLSearchParams(formFields(body)).toString(), contentType: formType }
}

function formFields(values: Record<string, unknown>): [string, string][] {
  if (Array.isArray(values) && values.length > mostFields) refuse('参数太多')
  return Object.entries(values)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => [name, textOf(value)])
}

function asRecord(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}
