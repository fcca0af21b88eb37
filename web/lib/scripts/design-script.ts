import { alertBox } from '../messages'
import { compileScript, type Script, type ScriptSource } from './compile'

interface DesignScript extends Omit<ScriptSource, 'body' | 'onCompileError'> {
  /** What the user reads before the reason when the text is no script. */
  fault: string
}

/** The script that a setting of a design holds; none for a blank one. */
export function designScript(body: unknown, { fault, ...source }: DesignScript): Script | undefined {
  if (typeof body !== 'string' || !body.trim()) return undefined
  return compileScript({ ...source, body, onCompileError: ({ message }) => void alertBox(fault + message) })
}
