import { reactive } from 'vue'
import { copyObject } from '@/lib/format/text'

/**
 * What a dialog edits: copies of some settings, which their owner takes over by "确 定" alone. However else the dialog
 * closes, there is nothing to take back, and an answer that comes too late finds nothing but the copies.
 */
export interface Draft<Settings extends object> {
  /** All settings of the owner; those that the dialog edits are copies. */
  readonly settings: Settings
  /** Hands the copies over, and tells whether that has changed the owner. */
  keep(): boolean
}

export function draftOf<Settings extends object>(
  owner: Settings,
  keys: readonly (keyof Settings)[],
): Draft<Settings> {
  const part = (settings: Settings) =>
    Object.fromEntries(keys.map((key) => [key, settings[key]])) as Partial<Settings>
  const settings = reactive({ ...owner, ...copyObject(part(owner)) }) as Settings
  return {
    settings,
    keep() {
      if (settingsText(part(settings)) === settingsText(part(owner))) return false
      Object.assign(owner, unmarked(part(settings)))
      return true
    },
  }
}

const unmarked = <Part extends object>(settings: Part) => JSON.parse(settingsText(settings) ?? '{}') as Part

/** Settings as one text. The marks that grids leave in their rows are none. */
export const settingsText = (settings: object | undefined): string | undefined =>
  JSON.stringify(settings, (key, value: unknown) => (key.startsWith('sys_zolva') ? undefined : value))
