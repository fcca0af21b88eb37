import type { Target } from './rows'

/** Writes a value at a path such as 'options.defaultValue' and creates the records and lists on its way. */
export function writeAt(target: Target, path: string, value: unknown): void {
  const names = path.split('.')
  const last = names.pop() ?? ''
  let holder = target
  for (const [index, name] of names.entries()) {
    const isRecord = typeof holder[name] === 'object' && holder[name] !== null
    if (!isRecord) holder[name] = /^\d+$/.test(names[index + 1] ?? last) ? [] : {}
    holder = holder[name] as Target
  }
  holder[last] = value
}
