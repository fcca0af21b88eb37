import { compileScript } from '@/lib/scripts/compile'
import type { Row } from '@/components/host/host'

export interface TargetFormula {
  /** The fields that it reads. */
  fields: string[]
  /** No result where it gives no finite number. */
  result(row: Row): number | undefined
}

/** Reads an arithmetic expression with fields in braces: "{price}*{count}". Values enter as numbers, never as text. */
export function compileFormula(owner: string, formula: string): TargetFormula | undefined {
  const fields: string[] = []
  const body = formula.replace(/\{([^{}]+)\}/g, (_match, field: string) => {
    if (!fields.includes(field)) fields.push(field)
    return `(values[${fields.indexOf(field)}])`
  })
  const script =
    body.trim() && compileScript({ owner, name: formula, params: ['values'], body: `return (${body})` })
  if (!script) return undefined
  return {
    fields,
    result(row) {
      const result = Number(script(fields.map((field) => Number(row[field] || 0))))
      return Number.isFinite(result) ? result : undefined
    },
  }
}
