import { TransportError } from '../request/failure'
import { tokenHeader } from '../request/http'

/** Gets a file from its address. What the server says in place of the file is the error. */
export async function fetchFile(address: string): Promise<Response> {
  const answer = await fetch(address, { headers: tokenHeader(address) }).catch(() => {
    throw new TransportError('lost')
  })
  if (!answer.ok) throw new Error((await answer.text()) || '文件无法打开')
  return answer
}
