import type { OpReply } from '@common/reply'
import { requestHeader, type NamedRequest } from '@common/request-names'
import { getLang } from '../translation'
import { TransportError } from './failure'
import { accepted, callOperation, Refusal } from './operation'

/** Nobody can say whether something was done. Only a request that the server knows by name can be asked about later. */
export class Unknown extends TransportError {
  constructor(request?: NamedRequest) {
    super('lost')
    this.request = request
    this.message = getLang(
      request
        ? '没有收到服务器的应答，还不知道操作是否完成。请稍后再点一次，不会重复进行'
        : '没有收到服务器的应答，操作可能已经完成，请核对后再操作',
    )
  }
}

/**
 * Gives the reply to something that changes data. When the answer is lost, the server is asked for it before anybody hears
 * of a failure.
 */
export async function certain<Reply>(reply: Promise<Reply>): Promise<Reply> {
  try {
    return await reply
  } catch (error) {
    if (!(error instanceof TransportError)) throw error
    const earlier = await askEarlierAnswer<Reply>(error.request)
    if (earlier) return earlier
    throw new Error(getLang('没有收到服务器的应答，操作没有进行，请重试'), { cause: error })
  }
}

/** Milliseconds after which the question is repeated: gateways and servers that start again are back soon. */
const pauses = [1000, 3000]

/** Without an answer the request has changed nothing, and won't do so any more. */
export async function askEarlierAnswer<Reply>(
  request: NamedRequest | undefined,
  [pause, ...more] = pauses,
): Promise<Reply | undefined> {
  if (!request) throw new Unknown()
  try {
    const question = { request: request.headers[requestHeader] }
    const { result } = accepted(
      await callOperation<OpReply<{ answer?: Reply | null }>>('sysrun_earlieranswer', question),
    )
    request.hear()
    return result?.answer ?? undefined
  } catch (error) {
    if (!keepsAnswers(error)) throw new Unknown()
    if (!pause) throw new Unknown(request)
    await new Promise((goOn) => setTimeout(goOn, pause))
    return askEarlierAnswer(request, more)
  }
}

/** Other servers of the platform may not know the question. Gateways have statuses of their own. */
export function keepsAnswers(error: unknown): boolean {
  if (error instanceof Refusal) return Boolean(error.reply.nosession)
  return error instanceof TransportError && (!error.status || [502, 503, 504].includes(error.status))
}
