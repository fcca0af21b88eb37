import type { Words } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { textOf } from '../format/text'
import { alertBox, toast } from '../messages'
import { failureText } from '../request/failure'
import { getLang } from '../translation'
import { compileScript, scriptFault, type Script, type ScriptSource } from './compile'

/** What holds scripts: a control's descriptor, a form's settings, a column, a data set. */
type Settings = Readonly<Record<string, unknown>>

/**
 * A key that holds a stored script, and the method which it becomes. Every owner of scripts lists its own in an
 * `events.ts` that imports no widget. In `method` and `fault`, "{name}" stands for the setting of that name.
 */
export interface EventScript<Method extends string = string> {
  key: string
  method: Method
  params?: readonly string[]
  /** The script may wait for answers. Otherwise its caller needs the answer at once. */
  async?: boolean
  /** What it sets up is there for the whole life of its owner, and no part of anything that the owner does. */
  forLife?: boolean
  /** It only answers how something looks, and runs with every drawing. */
  whileDrawing?: boolean
  /** A blank text makes a method too; only a missing key makes none. */
  evenBlank?: boolean
  /** The script counts only where this holds. */
  when?(settings: Settings): boolean
  /** A control's script that becomes a method of its host; `_this` stays the control. */
  onHost?: boolean
  /** What the user reads before the reason when the text is no script. Without it, the script's name. */
  fault?: Words
  /** What the console and the user read before the reason, in place of the script's name. */
  logs?: Words
  /** The fault is a small message in place of a box, for scripts that every drawing meets. */
  lightly?: boolean
  /** The caller deals with what the script throws; otherwise the user is told. */
  throws?: boolean
  /** Runs when the user clicks, and once for a double click. */
  click?: boolean
}

export interface EventOptions extends Pick<
  ScriptSource,
  'owner' | 'host' | 'holder' | 'around' | 'onCompileError'
> {
  /** Takes what a script throws and answers in its place. */
  onError?: (error: unknown, event: EventScript) => unknown
  /** Runs the scripts that follow what a user does. */
  ledger?: Ledger | undefined
}

/** Knows what is still at work, and on which row. */
interface Ledger {
  during(work: () => unknown, row?: Record<string, unknown>): unknown
  /** For scripts whose answer is needed at once. */
  duringThis(work: () => unknown, row?: Record<string, unknown>): unknown
  /** For scripts that are no part of anything, and set up what others use. */
  beside(work: () => unknown): unknown
}

/** The methods that a table of events makes. */
export type EventMethods<Events extends readonly EventScript[]> = {
  [Event in Events[number] as Event['method']]?: Script
}

/** Makes the methods of the stored scripts, by name. Each is on its own: a broken one is shown and the others work. */
export function compileEvents<const Events extends readonly EventScript[]>(
  events: Events,
  settings: object,
  options: EventOptions,
): EventMethods<Events> {
  const methods: Record<string, Script> = {}
  for (const event of events) {
    const script = compileEvent(event, settings, options)
    if (script) methods[withSettings(event.method, settings)] = script
  }
  return methods as EventMethods<Events>
}

/** What is stored for an event, as far as it counts. */
function storedScript({ key, evenBlank, when }: EventScript, settings: object): string | undefined {
  const stored: unknown = Reflect.get(settings, key)
  if (stored === undefined || stored === null) return undefined
  const body = typeof stored === 'string' ? stored : ''
  if (!body.trim() && !evenBlank) return undefined
  return when && !when(settings as Settings) ? undefined : body
}

/** A stored text and the event that it answers. */
export interface StoredScript {
  event: EventScript
  body: string
}

export const storedScripts = (events: readonly EventScript[], settings: object): StoredScript[] =>
  events.flatMap((event) => {
    const body = storedScript(event, settings)
    return body === undefined ? [] : [{ event, body }]
  })

/** Whether it can't be read. */
export const isBroken = ({ event, body }: StoredScript): boolean =>
  scriptFault(body, { ...event, async: event.async ?? false }) !== undefined

/** The script of one event; none where nothing is stored, or the text is no script. */
export function compileEvent(
  event: EventScript,
  settings: object,
  options: EventOptions,
): Script | undefined {
  const body = storedScript(event, settings)
  if (body === undefined) return undefined
  const { owner, host, holder, around, onCompileError, onError, ledger } = options
  const { params = [], async, forLife, whileDrawing, fault, lightly, throws, click } = event
  const logs = event.logs && withSettings(String(event.logs), settings)
  /** The console has the texts as they are written. */
  const told = (words: Words = '') => withSettings(getLang(words), settings)
  const tell = logs ? tellAs(logs, told(event.logs)) : undefined
  const name = withSettings(event.method, settings)
  const showFault = ({ message }: Error) => {
    const text = told(fault) + message
    if (lightly) toast.warning(asMarkup(text))
    else void alertBox(text)
  }
  const script = compileScript({
    owner,
    name,
    params,
    body,
    async,
    host,
    holder,
    around,
    logs,
    onCompileError: onCompileError ?? (fault ? showFault : tell),
    onError: throws ? logOnce(name) : ((onError && ((error) => onError(error, event))) ?? tell),
  })
  if (!script) return undefined
  const way = forLife ? 'beside' : async ? 'during' : 'duringThis'
  const run: Script =
    ledger && !whileDrawing
      ? function (...args) {
          const row = args[params.indexOf('row')] as Record<string, unknown>
          return ledger[way](() => script.apply(this, args), row)
        }
      : script
  return click ? oncePerDoubleClick(run) : run
}

const longestDoubleClick = 300

/** The second half of a double click gets the answer of the first. Other scripts may call the method as often as they want. */
function oncePerDoubleClick(script: Script): Script {
  let last: { click: MouseEvent; answer?: unknown } | undefined
  return function (...args) {
    const click = clickNow()
    if (!click) return script.apply(this, args)
    // What stands there may be drawn anew by the first half.
    const isSecondHalf = click.detail > 1 || click.target === last?.click.target
    if (last && last.click !== click && isSecondHalf) return last.answer
    const run: typeof last = { click }
    last = run
    setTimeout(() => last === run && (last = undefined), longestDoubleClick)
    return (run.answer = script.apply(this, args))
  }
}

/** The click that the browser is telling of at this moment. */
function clickNow(): MouseEvent | undefined {
  const { event } = window
  return event instanceof MouseEvent && event.type === 'click' ? event : undefined
}

const tellAs = (logs: string, told: string) => (error: unknown) => {
  console.error(logs, error)
  toast.warning(asMarkup(told + failureText(error)))
}

function withSettings(template: string, settings: object): string {
  return template.replace(/\{(\w+)\}/g, (_whole, name: string) => textOf(Reflect.get(settings, name)))
}

/** Formulas run with every drawing: the first failure says enough. */
function logOnce(name: string): (error: unknown) => never {
  let isLogged = false
  return (error) => {
    if (!isLogged) console.error(`脚本[${name}]执行错误`, error)
    isLogged = true
    throw error
  }
}
