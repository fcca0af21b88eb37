import { textOf } from '@/lib/format/text'
import type { Script } from '@/lib/scripts/compile'
import { compileEvents, type EventMethods } from '@/lib/scripts/events'
import { tellFailure } from '@/lib/tell-failure'
import type { Row } from '@/components/host/host'
import { gridEvents } from '../events'
import type { GridFeature } from '../grid'

/** The scripts of the design, compiled. */
export type EventScripts = EventMethods<typeof gridEvents>

/** A script that fails says so in the console, and its event goes on as if it had given no answer. */
export function logScriptError(name: string) {
  return (error: unknown): undefined => {
    console.error(`自定义代码错误,函数名[${name}]错误原因:`, error)
  }
}

/** The same for what the user has set off, who waits for something to happen. */
export function tellScriptError(name: string) {
  return (error: unknown): undefined => {
    logScriptError(name)(error)
    tellFailure(error)
  }
}

/** What a lock answers that has failed. Whoever has clicked there finds it closed. */
export const failedLock = {}
const locks = ['cellclick', 'selectvalidate']

export const eventScripts: GridFeature<EventScripts> = (grid) => {
  if (grid.props.bdev) return {}
  const { config, props } = grid
  const events = props.tbrowclick ? gridEvents.filter(({ key }) => key !== 'rowclick') : gridEvents
  /** The form of a row asks by it which fields are closed. */
  const isDrawing = (key: string) => key === 'cellclick' && (grid.isPhoneList || grid.isRowFullscreen)
  const scripts = compileEvents(events, config, {
    owner: config.name,
    host: grid,
    onError(error, { key, whileDrawing }) {
      const tell = whileDrawing || isDrawing(key) ? logScriptError : tellScriptError
      tell(key)(error)
      return locks.includes(key) ? failedLock : undefined
    },
    ledger: grid.pending,
  })
  /** For scripts that follow an entry: the row stands at a place of their parameters, and its field behind it. */
  const withFormulas = (script: Script, at: number): Script =>
    function (...args) {
      return grid.followScript(args[at] as Row, textOf(args[at + 1]), () => script.apply(this, args))
    }
  const { cellvaluechanged, afterrefer1 } = scripts
  if (cellvaluechanged) scripts.cellvaluechanged = withFormulas(cellvaluechanged, 0)
  if (afterrefer1) scripts.afterrefer1 = withFormulas(afterrefer1, 1)
  return scripts
}
