import { say, typed } from '@common/sentence'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { scriptFault } from '@/lib/scripts/compile'

/** A script may be kept half written; its designer hears of it before those who open the page. */
export function tellScriptFault(script: string, name = ''): void {
  const fault = scriptFault(script)
  if (fault) toast.warning(say`脚本已保留，但无法执行：${typed(name ? `${name}: ${fault}` : fault)}`, 6000)
}

/** The same for a component's scripts, as far as they run: those without a name don't. */
export function tellComponentFaults(scripts: readonly { funname?: unknown; body?: unknown }[]): void {
  for (const { funname, body } of scripts) if (funname) tellScriptFault(textOf(body), textOf(funname))
}
