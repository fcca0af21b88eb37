import { computed, nextTick, watch, type ComponentPublicInstance, type ShallowRef } from 'vue'
import { parseRecord } from '@common/record-text'
import { say } from '@common/sentence'
import type { ComponentDefinition, ScriptEntry } from '@common/wire/user-component'
import { compileScript, type Script, type ScriptSource } from '@/lib/scripts/compile'
import { scriptScope } from '@/lib/scripts/library'
import { toast } from '@/lib/messages'
import type { Host } from '@/components/host'

interface ScopeMake {
  /** Its name for users and for the browser's debugger. */
  owner: string
  definition: ComponentDefinition
  /** What is given from outside; it counts more than the component's own data. */
  names: object
  /** What its scripts know as `_this`, where that isn't the component itself. */
  holder?: object | undefined
  view: Readonly<ShallowRef<Pick<ComponentPublicInstance, '$refs' | '$el'> | null>>
  /** The host that it stands in. */
  place?: Host | null
}

export interface UserScope {
  scope: object
  /** Runs the script of a moment. Without one nothing happens. */
  run(moment: 'created' | 'mounted'): void
}

const rethrow = (error: unknown) => {
  throw error
}

/**
 * Makes what a user component is for its template and its scripts: one reactive object with data, methods and computed
 * values. Called while a component is set up, whose watchers end with it.
 */
export function createUserScope({ owner, definition, names, holder, view, place }: ScopeMake): UserScope {
  const scope = scriptScope({
    ...dataOf(owner, definition.data, holder),
    ...names,
    $nextTick: nextTick,
  })
  Object.defineProperties(scope, {
    $refs: { get: () => view.value?.$refs ?? {} },
    $el: { get: () => view.value?.$el as unknown },
  })
  function compile(source: Omit<ScriptSource, 'owner' | 'host' | 'holder'>): Script | undefined {
    const script = compileScript({ ...source, owner, host: scope, holder })
    // They may keep the record of the page, as its own scripts do.
    return script && place ? (...args) => place.pending.beside(() => script(...args)) : script
  }

  function compileEntry({ funname: name = '', para = '', body = '' }: ScriptEntry, kind: string) {
    return compile({
      name,
      params: [para],
      body,
      onCompileError: (error) => tell(kind, name, error),
      onError: rethrow,
    })
  }

  function follow({ funname: path = '', body = '' }: ScriptEntry): void {
    const onError = (error: unknown) => tell('监听方法', path, error)
    let script: Script | undefined
    watch(
      () => path.split('.').reduce<unknown>((value, key) => (value as Record<string, unknown>)?.[key], scope),
      // Stored watchers are used to finding the new value in "oldvalue".
      (value, before) => {
        script ??= compile({
          name: path,
          params: ['oldvalue', 'newvalue'],
          body,
          onCompileError: onError,
          onError,
        })
        script?.(value, before)
      },
    )
  }

  const entries = (definition.methods ?? []).filter(({ funname }) => funname)
  for (const entry of entries) {
    const { type, funname = '' } = entry
    if (type === 'method') {
      const method = compileEntry(entry, '方法')
      if (method) Reflect.set(scope, funname, method)
    } else if (type === 'compute') {
      const getter = compileEntry(entry, '计算属性')
      const value = getter && computed(() => getter())
      if (value) Reflect.set(scope, funname, value)
    }
  }
  for (const entry of entries) if (entry.type === 'watch') follow(entry)

  return {
    scope,
    run(moment) {
      const body = definition[moment]
      const onError = (error: unknown) => tell('事件', moment, error)
      if (body) compile({ name: moment, body, onCompileError: onError, onError })?.()
    },
  }
}

/** The data as it is written: a record, or else an expression that gives one. */
function dataOf(owner: string, text: string | undefined, host: object | undefined): object {
  if (!text?.trim()) return {}
  try {
    return parseRecord<object>(text)
  } catch {
    const body = `return (${text}\n)`
    const expression = compileScript({
      owner,
      name: 'data',
      body,
      host,
      onCompileError: rethrow,
      onError: rethrow,
    })
    return expression?.() as object
  }
}

function tell(kind: string, name: string, error: unknown): void {
  console.error(error)
  toast.note(say`自定义组件${kind}[${name}]错误${String(error)}`)
}
