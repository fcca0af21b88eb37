import { toRaw } from 'vue'
import { walkStored, type ControlDescriptor } from '@common/design'

/** The settings by which a control names another one of its design: a list, or a block that pops up. */
const nameSettings = ['gridconfig', 'filterpanel', 'tablename']

/** Gives each setting that names this control another name; nothing where several controls share the present one. */
export function referencesTo(
  control: ControlDescriptor,
  list: readonly ControlDescriptor[],
): (name: unknown) => void {
  const { name } = control
  if (!name) return () => undefined
  const controls = [...walkStored(list)]
  // While a control is dragged it stands in two lists.
  const named = new Set(controls.filter((other) => other.name === name).map(toRaw))
  if (named.size !== 1) return () => undefined
  const found = controls
    .flatMap((other) => [other as Record<string, unknown>, other.options ?? {}])
    .flatMap((settings) =>
      nameSettings.filter((key) => settings[key] === name).map((key) => [settings, key] as const),
    )
  return (next) => {
    for (const [settings, key] of found) settings[key] = next
  }
}
