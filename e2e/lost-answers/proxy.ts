import { once } from 'node:events'
import { Agent, createServer, request as ask, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { frameworkHandler } from '@common/addresses'
import { readAddress } from '../../server/core/call'

/** A browser sends again by itself what a broken connection has cost it. After an error of a gateway, people do. */
export const ways = ['broken connection', 'gateway error'] as const
export type Way = (typeof ways)[number]

export interface Answer<State> {
  /** The body of the request. */
  asked: string
  body: string
  /** What the server held when it had answered. */
  state: State
}

/** An answer that gets lost, and the one to the request that repeats it. */
export interface Loss<State> {
  operation: string
  way: Way
  lost?: Answer<State>
  repeated?: Answer<State>
}

/**
 * Stands between browser and server and loses answers: the server has done its work, and the browser hears nothing of
 * it. Connections stay open, because browsers repeat only what they have sent on one that was used before.
 */
export class LossyProxy<State> {
  private readonly agent = new Agent({ keepAlive: true })
  private readonly server = createServer({ keepAliveTimeout: 600_000 }, (request, response) => {
    this.pass(request, response).catch(() => request.socket.destroy())
  })
  private readonly used = new WeakSet<Socket>()
  private loss: Loss<State> | undefined
  private target = ''

  constructor(private readonly look: () => State) {}

  async start(target: string): Promise<void> {
    this.target = target
    await once(this.server.listen(0, '127.0.0.1'), 'listening')
  }

  stop(): void {
    this.server.close()
    this.server.closeAllConnections()
    this.agent.destroy()
  }

  page(route = ''): string {
    const { port } = this.server.address() as AddressInfo
    return `http://127.0.0.1:${port}/zolva/go.htm${route && '#' + route}`
  }

  /** Loses the next answer of an operation. What repeats it goes through, and all else. */
  lose(operation: string, way: Way): Loss<State> {
    this.loss = { operation, way }
    return this.loss
  }

  private async pass(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, url = '', socket } = request
    const asked = await buffer(request)
    const loss = this.lossOf(url)
    const isFresh = !this.used.has(socket)
    this.used.add(socket)
    if (loss?.way === 'broken connection' && !loss.lost && isFresh) {
      // The browser asks once more, on the same connection.
      response.writeHead(307, { location: url }).end()
      return
    }
    // Bodies stay readable.
    const headers = { ...request.headers, 'accept-encoding': 'identity' }
    const onward = ask(this.target + url, { method, headers, agent: this.agent }).end(asked)
    const [answer] = (await once(onward, 'response')) as [IncomingMessage]
    const { statusCode = 500 } = answer
    if (!loss) {
      response.writeHead(statusCode, answer.headers)
      answer.pipe(response)
      return
    }
    const body = await buffer(answer)
    const told = { asked: asked.toString(), body: body.toString(), state: this.look() }
    if (loss.lost) {
      loss.repeated = told
      response.writeHead(statusCode, answer.headers).end(body)
      return
    }
    loss.lost = told
    if (loss.way === 'broken connection') socket.destroy()
    else response.writeHead(502, { 'content-type': 'text/html' }).end('<html>Bad Gateway</html>')
  }

  private lossOf(url: string): Loss<State> | undefined {
    const { loss } = this
    if (!loss || loss.repeated) return undefined
    const operation = operationAt(url)
    // Some pages ask what has become of it before they tell anything.
    const isQuestion = operation === 'sysrun_earlieranswer' && loss.lost
    return isQuestion || operation === loss.operation ? loss : undefined
  }
}

/** A message to a person is posted to the address of all operations, without the name of its own. */
const operationAt = (url: string) =>
  url === `/${frameworkHandler}` ? 'SendWxMessage' : readAddress(url).name
