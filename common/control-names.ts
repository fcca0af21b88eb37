import { walkStored, type ControlDescriptor } from './design'

/** The name, or the next one that is free: "table", "table2", "table3". */
export function freeName(name: string, taken: ReadonlySet<unknown>): string {
  let free = name
  for (let number = 2; taken.has(free); number++) free = name + number
  return free
}

/** The number for one more of `count` things, by which none of them is called. */
export function freeNumber(count: number, isTaken: (number: number) => boolean): number {
  let number = count + 1
  while (isTaken(number)) number++
  return number
}

/** The class, or the next one that is free: "01", "02", "03". An upload shows all files of its class. */
export function freeClass(code: string, taken: ReadonlySet<unknown>): string {
  let free = code
  for (let number = 2; taken.has(free); number++) free = String(number).padStart(code.length, '0')
  return free
}

/** What loads rows is found by its name. Where a design gives several the same one, the first keeps it. */
export function nameListsApart(controls: readonly ControlDescriptor[]): void {
  const all = [...walkStored(controls)]
  const taken = new Set<unknown>(all.map(({ name }) => name))
  const found = new Set<string>()
  for (const control of all) {
    const { type = '', name } = control
    if (!name || !['table', 'tableview', 'card'].includes(type)) continue
    if (found.has(name)) taken.add((control.name = freeName(name, taken)))
    found.add(name)
  }
}
