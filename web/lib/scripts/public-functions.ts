import { isRefused } from '@common/reply'
import { say } from '@common/sentence'
import type { PublicFunction } from '@common/wire/frame'
import { toast } from '../messages'
import { TransportError } from '../request/failure'
import { callOperation } from '../request/operation'
import { compileScript } from './compile'

/**
 * Gives the function that adds the server's public functions to an object. It reads them once for the page, however
 * many screens start together; after a failure the next screen tries again. A lost request is the caller's to tell,
 * because scripts count on these functions.
 */
export function publicFunctions(target: object): () => Promise<void> {
  let reading: Promise<void> | undefined
  const read = async () => {
    let isInstalled = false
    try {
      isInstalled = await install(target)
    } finally {
      if (!isInstalled) reading = undefined
    }
  }
  return () => (reading ??= read())
}

async function install(target: object): Promise<boolean> {
  try {
    const reply = await callOperation('sysrun_publicfun')
    if (!reply || isRefused(reply)) return false
    for (const definition of reply.result ?? []) add(target, definition)
    return true
  } catch (error) {
    if (error instanceof TransportError) throw error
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
