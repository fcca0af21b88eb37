import { isOn, type FormSettings } from '@common/design'

const switches = ['bsubscribe', 'bviewlog', 'bredirect', 'bitemset', 'btempsave'] as const

/** Whether a form's designer switched any tool on. */
export function hasTools(settings: FormSettings | undefined): boolean {
  return Boolean(settings && (settings.helpInfo || switches.some((name) => isOn(settings[name]))))
}
