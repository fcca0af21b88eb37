import { TransportError } from '../request/failure'
import { tokenHeader } from '../request/http'
import { doubtSession } from '../session-doubt'

/** There is no file at an address. */
export class MissingFile extends Error {}

/** Gets a file from its address. What the server says in place of the file is the error. */
export async function fetchFile(address: string): Promise<Response> {
  const ask = () =>
    fetch(address, { headers: tokenHeader(address) }).catch(() => {
      throw new TransportError('lost')
    })
  let answer = await ask()
  // The session is over, or its user has no right to the file.
  if (answer.status === 403 && (await doubtSession())) answer = await ask()
  if (answer.ok) return answer
  const fault = (await answer.text()) || '文件无法打开'
  throw answer.status === 404 ? new MissingFile(fault) : new Error(fault)
}
