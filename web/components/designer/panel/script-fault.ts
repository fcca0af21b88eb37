import { say, typed } from '@common/sentence'
import { toast } from '@/lib/messages'
import { scriptFault } from '@/lib/scripts/compile'

/** A script may be kept half written; its designer hears of it before those who open the page. */
export function tellScriptFault(script: string): void {
  const fault = scriptFault(script)
  if (fault) toast.warning(say`脚本已保留，但无法执行：${typed(fault)}`, 6000)
}
