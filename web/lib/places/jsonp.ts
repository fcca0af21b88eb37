import { runScript } from '../page/load-script'
import { tracked } from '../request/tracking'

let requests = 0

/** Asks a service that answers with a script, which calls the function named by the parameter `callback`. */
export function jsonp<Reply>(
  address: string,
  params: Record<string, string>,
  timeout = 10_000,
): Promise<Reply> {
  const callback = `placeReply${++requests}`
  const forget = () => Reflect.deleteProperty(window, callback)
  const answer = new Promise<Reply>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('位置服务响应超时')), timeout)
    // It outlives the time-out, so that a late answer still finds a function to call.
    Reflect.set(window, callback, (reply: Reply) => {
      clearTimeout(timer)
      forget()
      resolve(reply)
    })
    runScript(`${address}?${new URLSearchParams({ ...params, callback })}`).catch((error: unknown) => {
      clearTimeout(timer)
      forget()
      reject(error)
    })
  })
  return tracked(answer)
}
