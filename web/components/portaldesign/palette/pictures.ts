import type { ControlDescriptor } from '@common/design'

/** Pictures whose files have other names than the icons that ask for them. */
const files: Partial<Record<string, string>> = { chart_radar: 'chart_ld', chart_tree: 'tree' }

export function pictureOf({ icon }: ControlDescriptor): string {
  const name = String(icon)
  return `img/widgets/${files[name] ?? name}.png`
}
