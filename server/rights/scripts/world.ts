import {
  anyOf,
  head,
  isNumber,
  isOutside,
  isText,
  isThing,
  listOf,
  memberOf,
  nothing,
  row,
  someText,
  unknown,
  type Cell,
  type Outside,
  type Thing,
  type Value,
} from './values'

/** A field that a script may write: "*" stands for what isn't known of its name before the script runs. */
export interface Write {
  owner: Outside['kind']
  field: string
}

/** What a script does to the things that it makes, and to what it is given. */
export class World {
  readonly writes = new Map<string, Write>()
  /** The names with which the script compares that of the changed field. */
  readonly asked = new Set<string>()
  /** That name also goes elsewhere. */
  isFieldUsed = false
  /** Whether something has been found since somebody set it back. */
  hasGrown = false

  /** Functions of scripts that others may call, by their names there. */
  private readonly given = new Map<string, Cell>()

  /** Only scripts call functions with these names. */
  constructor(private readonly ownFunctions: { has(name: string): boolean }) {}

  functionNames = (): string[] => [...this.given.keys()]

  add(cell: Cell, value: Value): void {
    const { size } = cell
    for (const part of value) cell.add(part)
    this.hasGrown ||= cell.size > size
  }

  put(thing: Thing, name: string, value: Value): void {
    this.add(this.cellIn(thing.members, name), value)
  }

  private cellIn(cells: Map<string, Cell>, name: string): Cell {
    const known = cells.get(name)
    if (known) return known
    this.hasGrown = true
    const cell: Cell = new Set()
    cells.set(name, cell)
    return cell
  }

  read(value: Value, names: readonly string[]): Value {
    return anyOf(
      ...Array.from(value, (part) => {
        if (isThing(part)) return anyOf(...names.map((name) => memberOf(part, name)))
        return isOutside(part) ? anyOf(...names.map((name) => this.readOutside(name))) : someText
      }),
    )
  }

  private readOutside(name: string): Value {
    const functions = this.given.get(name) ?? nothing
    if (functions.size && this.ownFunctions.has(name)) return functions
    if (name === 'data' || name === 'formdata') return new Set(['*', head])
    return anyOf(name === 'row' ? new Set(['*', row]) : unknown, functions)
  }

  write(target: Value, names: readonly string[], value: Value): void {
    for (const part of target) {
      for (const name of names) {
        if (isThing(part)) this.put(part, name, value)
        else if (isOutside(part)) this.writeOutside(part, name, value)
      }
    }
  }

  private writeOutside({ kind: owner }: Outside, name: string, value: Value): void {
    const isFunction = value.size > 0 && [...value].every((part) => isThing(part) && part.run)
    if (!isNumber(name) && !isFunction) this.writes.set(`${owner}.${name}`, { owner, field: name })
    this.give(name, value)
    if (!this.ownFunctions.has(name)) this.handOut(value)
  }

  /** Functions without a name among others' are called by the script alone. */
  giveOwn(name: string, value: Value): void {
    if (this.ownFunctions.has(name)) this.give(name, value)
  }

  private give(name: string, value: Value): void {
    const functions = [...value].filter((part) => isThing(part) && part.run)
    if (functions.length) this.add(this.cellIn(this.given, name), new Set(functions))
  }

  /** Others may call what they get, and add to it. Lists of texts stay as they are. */
  handOut(value: Value, seen = new Set<Thing>()): void {
    for (const part of value) {
      if (!isThing(part) || seen.has(part)) continue
      seen.add(part)
      const members = [...part.members.values()]
      if (members.length && members.every((member) => [...member].every(isText))) continue
      if (part.run) this.handOut(part.run(unknownList), seen)
      else this.put(part, '*', unknown)
      members.forEach((member) => this.handOut(member, seen))
    }
  }

  /** What a loop over it meets. */
  elementsOf = (value: Value): Value => this.read(value, ['*'])

  keysOf = (value: Value): Value =>
    anyOf(...Array.from(value, (part) => (isThing(part) ? new Set(part.members.keys()) : someText)))

  call(called: Value, given: Thing): Value {
    // It may still be found.
    if (!called.size) return nothing
    const functions = [...called].flatMap((part) => (isThing(part) && part.run) || [])
    const found = functions.map((run) => run(given))
    if (found.length === called.size) return anyOf(...found)
    this.handOut(memberOf(given, '*'))
    return anyOf(unknown, ...found)
  }
}

const unknownList = listOf({ '#': unknown })
