import { isRefused, type OpReply } from '@common/reply'
import { say } from '@common/sentence'
import type { PublicFunction } from '@common/wire/frame'
import { toast } from '../messages'
import { callOperation } from '../request/operation'
import { compileScript } from './compile'

/**
 * Gives the function that adds the server's public functions to an object. It reads them once for the page, however
 * many screens start together; after a failure the next screen tries again.
 */
export function publicFunctions(target: object): () => Promise<void> {
  let reading: Promise<void> | undefined
  const read = async () => {
    if (!(await install(target))) reading = undefined
  }
  return () => (reading ??= read())
}

async function install(target: object): Promise<boolean> {
  try {
    const reply = await callOperation<OpReply<PublicFunction[]> | ''>('sysrun_publicfun')
    if (!reply || isRefused(reply)) return false
    for (const definition of reply.result ?? []) add(target, definition)
    return true
  } catch (error) {
    console.error('公共函数加载失败', error)
    return false
  }
}

/** What exists stays: a public function never replaces an operation of the client. */
function add(target: object, { cfunname, cpara, cbody }: PublicFunction): void {
  if (cfunname in target) return
  const compiled = compileScript({
    owner: '公共函数',
    name: cfunname,
    params: [cpara ?? ''],
    body: cbody ?? '',
    onCompileError: ({ message }) =>
      toast.note(say`公共函数挂载错误，函数名：${cfunname},错误信息:${message}`),
    // The calling script has its own way with errors.
    onError: (error) => {
      throw error
    },
  })
  if (compiled) Object.assign(target, { [cfunname]: compiled })
}
