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

const pieces = /\/\*[^]*?(?:\*\/|$)|"(?:\\[^]|[^"\\\n])*"|'(?:\\[^]|[^'\\\n])*'|[{}]/g

/** Where a style sheet has a brace or a comment without its other end: browsers leave out what follows. */
export function styleFault(css: string): { line: number; sign: string } | undefined {
  const open: RegExpExecArray[] = []
  for (const found of css.matchAll(pieces)) {
    const [piece] = found
    const isLost = piece === '}' ? !open.pop() : piece.startsWith('/*') && !/^\/\*[^]*\*\/$/.test(piece)
    if (piece === '{') open.push(found)
    if (isLost) return placeOf(found)
  }
  return open[0] && placeOf(open[0])

  function placeOf({ 0: piece, index }: RegExpExecArray) {
    return { line: css.slice(0, index).split('\n').length, sign: piece.slice(0, 2) }
  }
}

/** The same of a style sheet. */
export function tellStyleFault(css: string): void {
  const { line = 0, sign = '' } = styleFault(css) ?? {}
  if (line) toast.warning(say`样式第 ${line} 行的“${typed(sign)}”不成对，其后的样式不起作用`, 6000)
}

/** The same for a component's scripts, as far as they run: those without a name don't. And for its template. */
export function tellComponentFaults(
  scripts: readonly { funname?: unknown; body?: unknown }[],
  template: string,
): void {
  for (const { funname, body } of scripts) if (funname) tellScriptFault(textOf(body), textOf(funname))
  loadTemplate(template).catch((error: unknown) => tell(`HTML: ${failureText(error)}`))
}
