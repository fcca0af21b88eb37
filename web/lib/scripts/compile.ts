import { addressPart } from '@common/address-part'
import { say } from '@common/sentence'
import { alertBox } from '../messages'
import { tellThrown } from './late-faults'

export type Script = (this: unknown, ...args: unknown[]) => unknown

/**
 * Shows a script what it works with in another way than it is: its own object, what it is given, and the browser's
 * `setTimeout` and `fetch`.
 */
export type Lens = <Shown>(value: Shown) => Shown

let lens: Lens | undefined

/** Scripts that the work calls at once see through the lens, also later. */
export function seeThrough<Answer>(other: Lens, work: () => Answer): Answer {
  const before = lens
  lens = other
  try {
    return work()
  } finally {
    lens = before
  }
}

export interface ScriptSource {
  /** Whose script it is, as users and the browser's debugger read it: a form's title, a control's name. */
  owner: string
  name: string
  params?: readonly string[]
  body: string
  /** Whether the text may wait for answers. */
  async?: boolean
  /** The object that the script runs as, however it is called; else the one that it is called on. */
  host?: object
  /** What the script knows as `_this`, where that is another object. */
  holder?: object | undefined
  /** What the script knows by name besides. It may give these names to something of its own. */
  around?: Readonly<Record<string, unknown>> | undefined
  /** What the console says before the reason when the text is no script. */
  logs?: string | undefined
  /** Told when the text is no script. Without it the user reads it in a box. */
  onCompileError?: (error: Error) => void
  /** Takes what the script throws and answers in its place. Without it the user reads what failed. */
  onError?: (error: unknown) => unknown
}

/**
 * Turns stored text into a function, which knows the object it runs as by `this` and by `_this`. There is none when
 * the text can't be read as a script.
 */
export function compileScript(source: ScriptSource): Script | undefined {
  const { owner, name, host, holder } = source
  const title = `${owner} ${name}`
  const onError =
    source.onError ??
    ((error: unknown) => {
      console.error(`脚本[${title}]执行错误`, error)
      tellThrown(owner, name, error)
    })

  let scriptOf: ReturnType<typeof read>
  try {
    scriptOf = read(source)
  } catch (thrown) {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown))
    console.error(source.logs ?? `脚本[${title}]代码错误`, error)
    if (source.onCompileError) source.onCompileError(error)
    else void alertBox(say`脚本[${owner} ${name}]代码错误:${error.message}`)
    return undefined
  }

  return function (...args) {
    const seen = lens ?? ((value) => value)
    const self = seen(host ?? this)
    try {
      const answer = scriptOf(holder ? seen(holder) : self, seen).apply(self, lens ? args.map(lens) : args)
      return answer instanceof Promise ? answer.catch(onError) : answer
    } catch (error) {
      return onError(error)
    }
  }
}

/** Why a text can't be read as a script; nothing when it can. */
export function scriptFault(
  body: string,
  { params = [], async = true }: Pick<ScriptSource, 'params' | 'async'> = {},
): string | undefined {
  try {
    checkSyntax({ params, body, async })
    return undefined
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}

const AsyncFunction = (async () => undefined).constructor as FunctionConstructor

/** A look at the text alone: inside the frame below a stray brace could end the script early. */
function checkSyntax({ params = [], body, async }: Pick<ScriptSource, 'params' | 'body' | 'async'>): void {
  const Code = async ? AsyncFunction : Function
  new Code(params.join(','), body)
}

function read(source: ScriptSource): (self: unknown, seen: Lens) => Script {
  const { owner, name, params = [], body, async = false, around = {} } = source
  const names = params.join(',')
  checkSyntax({ params, body, async })
  const lines = [
    `return ${async ? 'async ' : ''}function (${names}) {`,
    body,
    '}',
    `//# sourceURL=scripts/${addressPart(owner)}/${addressPart(name)}.js`,
  ]
  // `_this` comes from outside the script, because many scripts declare their own.
  // eslint-disable-next-line no-restricted-syntax
  const made = new Function('_this', 'setTimeout', 'fetch', ...Object.keys(around), lines.join('\n'))
  return (self, seen) => made(self, seen(setTimeout), seen(fetch), ...Object.values(around)) as Script
}
