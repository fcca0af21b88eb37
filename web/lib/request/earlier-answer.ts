import { requestHeader, type NamedRequest } from '@common/request-names'
import { getLang } from '../translation'
import { TransportError } from './transport-error'
import { accepted, callOperation } from './operation'

/** Nobody can say whether something was done. With a `request` the server can be asked about it later. */
export class Unknown extends TransportError {
  constructor(request?: NamedRequest, said?: string) {
    super('lost')
    // What is never answered must not stand in the way for good.
    this.request = request?.isLost() ? request : undefined
    this.message = getLang(
      this.request
        ? said || '没有收到服务器的应答，还不知道操作是否完成。请稍后再点一次，不会重复进行'
        : '没有收到服务器的应答，操作可能已经完成，请核对后再操作',
    )
  }
}

/**
 * Gives the reply to something that changes data. When the answer is lost, the server is asked for it before anybody hears
 * of a failure. Who gives up waiting hears at once.
 */
export async function certain<Reply>(reply: Promise<Reply>): Promise<Reply> {
  try {
    return await reply
  } catch (error) {
    // A gateway has refused to pass it on, such as what is too large.
    const isBarred = error instanceof TransportError && Math.floor((error.status ?? 0) / 100) === 4
    if (!(error instanceof TransportError) || isBarred) throw error
    if (error.reason === 'late') throw new Unknown(error.request, error.said)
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
    const { result } = accepted(await callOperation('sysrun_earlieranswer', question))
    // Other servers of the platform may not know the question.
    if (result?.answer === undefined) throw new TransportError('garbled')
    request.hear()
    return (result.answer as Reply | null) ?? undefined
  } catch (error) {
    if (!isOutOfReach(error)) throw new Unknown()
    // Who has given up waiting doesn't want to wait again.
    if (!pause || error.reason === 'late') throw new Unknown(request, error.said)
    await new Promise((goOn) => setTimeout(goOn, pause))
    return askEarlierAnswer(request, more)
  }
}

/** Neither the server nor the gateway before it has decided anything. */
export const isOutOfReach = (error: unknown): error is TransportError =>
  error instanceof TransportError &&
  (['lost', 'late'].includes(error.reason) || [502, 503, 504].includes(error.status ?? 0))
