import { setTimeout } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'

/** How long an end waits for what is under way, in milliseconds. */
const longestEnd = 10_000

type Handler<Request, Response> = (request: Request, response: Response) => Promise<Response>

/** From the first sign of the end on, new requests are refused, and those that this handler answers get some time. */
export function endsInOrder<Request, Response>(
  app: FastifyInstance,
  handler: Handler<Request, Response>,
): Handler<Request, Response> {
  const running = new Set<Promise<Response>>()
  app.addHook('preClose', async () => {
    await Promise.race([Promise.allSettled(running), setTimeout(longestEnd, undefined, { ref: false })])
  })
  return async (request, response) => {
    const answer = handler(request, response)
    running.add(answer)
    return answer.finally(() => running.delete(answer))
  }
}
