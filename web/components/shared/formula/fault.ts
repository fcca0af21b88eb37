import { asMarkup } from '@/kit/escape'
import { scriptFault } from '@/lib/scripts/compile'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { fieldPath, type FormulaModule } from './insertions'

/**
 * Why what was written in the formula editor can't run, as its writer reads it; nothing when it can. Fields stand there
 * by their titles, which may hold any sign.
 */
export function formulaFault({ value, fields }: { value?: unknown; fields?: unknown }): string | undefined {
  const modules = Array.isArray(fields) ? (fields as FormulaModule[]) : []
  const names = modules
    .flatMap((module) => (module.fields ?? []).map((field) => fieldPath(module, field)))
    .sort((a, b) => b.length - a.length)
  const text = names.reduce((script, name) => script.replaceAll(name, 'field'), textOf(value))
  const fault = scriptFault(text)
  // An expression may begin with a brace, which a script takes for a block.
  if (!fault || !scriptFault(`return (${text}\n)`)) return undefined
  return unreadableFormula(fault)
}

export const unreadableFormula = (fault: string) =>
  `${getLang('公式无法执行，请检查括号和引号')}: ${asMarkup(fault)}`
