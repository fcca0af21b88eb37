import { parse, type Program } from 'acorn'
import { readParts } from './read-parts'
import { nothing, unknown } from './values'
import { World, type Write } from './world'

export interface Script {
  program: Program
  /** All names and words that stand in it. */
  words: ReadonlySet<string>
}

/** Functions that scripts may call, by the names that they have for others. */
export type Library = ReadonlyMap<string, readonly Script[]>

export interface ScriptReading {
  writes: Write[]
  words: ReadonlySet<string>
  /** It only asks whether the changed field is one of those that it names. */
  asksForFields: boolean
  /** The functions that it gives to others, by their names there. */
  functions: readonly string[]
}

/** Nothing for what no browser would run, and for texts without anything to do: designs have many. */
export function parseScript(text: unknown): Script | undefined {
  if (typeof text !== 'string' || !/[=(`]|\+\+|--|delete/.test(text)) return undefined
  try {
    const program = parse(text, {
      ecmaVersion: 'latest',
      allowReturnOutsideFunction: true,
      allowAwaitOutsideFunction: true,
    })
    return { program, words: new Set(text.match(/[\w$]+/g)) }
  } catch {
    return undefined
  }
}

/**
 * Follows what the names and members in a script may stand for, in whatever order and however often its parts run.
 * Nothing of it is run. The library has functions that it may call, by their names.
 */
export function readScript(script: Script, library: Library = new Map()): ScriptReading {
  const scripts = new Set([script])
  // What a called function calls is visited too.
  for (const { words } of scripts) {
    for (const word of words) for (const called of library.get(word) ?? []) scripts.add(called)
  }
  const world = new World(library)
  const others = [...scripts].filter((each) => each !== script).map(({ program }) => program)
  if (!readParts(script.program, others, world)) world.write(unknown, ['*'], nothing)
  const { asked, isFieldUsed } = world
  return {
    writes: [...world.writes.values()],
    words: new Set([...scripts].flatMap(({ words }) => [...words]).concat(...asked)),
    asksForFields: asked.size > 0 && !asked.has('*') && !isFieldUsed,
    functions: world.functionNames(),
  }
}
