import { say, typed } from '@common/sentence'
import { loadTemplate } from '@/kit/templates'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { scriptFault } from '@/lib/scripts/compile'

const tell = (fault: string) => toast.warning(say`脚本已保留，但无法执行：${typed(fault)}`, 6000)

/** A script may be kept half written; its designer hears of it before those who open the page. */
export function tellScriptFault(script: string, name = ''): void {
  const fault = scriptFault(script)
  if (fault) tell(name ? `${name}: ${fault}` : fault)
}

/** The same for a component's scripts, as far as they run: those without a name don't. And for its template. */
export function tellComponentFaults(
  scripts: readonly { funname?: unknown; body?: unknown }[],
  template: string,
): void {
  for (const { funname, body } of scripts) if (funname) tellScriptFault(textOf(body), textOf(funname))
  loadTemplate(template).catch((error: unknown) => tell(`HTML: ${failureText(error)}`))
}
