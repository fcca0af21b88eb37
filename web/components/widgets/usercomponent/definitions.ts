import type { ControlDescriptor } from '@common/design'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import type { ComponentDefinition } from '@common/wire/user-component'
import { loadTemplate } from '@/kit/templates'
import { knownOf } from '@/lib/identity'
import { accepted, callOperation } from '@/lib/request/operation'
import type { Host } from '@/components/host'

/** The stored texts that a host has asked for, by id and `objkey`: a new `objkey` reads the definition again. */
const askedBy = knownOf(() => new Map<string, Promise<string>>())

/** The definition of a user component; each caller gets a copy of its own. */
export async function definitionOf(
  config: ControlDescriptor,
  host: Host | null,
): Promise<ComponentDefinition> {
  const id = String(config.formid ?? '')
  const key = `${id} ${String(config.objkey)}`
  const texts = askedBy(host ?? {})
  const text = texts.get(key) ?? askFor(id)
  texts.set(key, text)
  text.catch(() => texts.delete(key))
  return JSON.parse(await text) as ComponentDefinition
}

/** Brings the definition and, beside it, the compiler: with its template compiled, a component is drawn in one go. */
export async function preloadUserComponent(config: ControlDescriptor, host: Host): Promise<void> {
  const [{ html = '' }] = await Promise.all([definitionOf(config, host), loadTemplate('')])
  await loadTemplate(html)
}

async function askFor(id: string): Promise<string> {
  const { result } = accepted(await callOperation('sysrun_getusertmp', { key: id }))
  const content = result?.ccontent?.trim()
  if (!content) throw new Error(asText(say`自定义组件[${id}]未定义`))
  return content
}
