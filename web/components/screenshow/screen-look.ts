/*
 * Derives the styles, classes and sizes of a big screen from the settings of its form. The
 * computed members follow `host.controls.form`, while `borderid` changes only when `updated` is
 * called.
 */
import { computed } from 'vue'
import { uuid } from '@/lib/format/keys'
import type { HostFeature } from '@/components/host'
import type { Look } from '@/components/host/look'
import { isDarkScreen, screenBackground, screenShades } from './background'

export interface ScreenLook extends Pick<Look, 'formStyle' | 'formClass' | 'labelPosition' | 'controlSize'> {
  /** The screen is drawn anew whenever this changes. */
  borderid: string
  updated(): void
}

/** The look of big screens, which is the same on all devices. */
export const screenLook: HostFeature<ScreenLook> = (host) => {
  // A missing or null setting becomes empty text, so the class never contains the word
  // "undefined".
  const setting = (name: string) => String(host.controls.form[name] ?? '')
  return {
    formStyle: computed(() => ({
      ...screenBackground(host.controls.form),
      ...screenShades(host.controls.form),
    })),
    formClass: computed(
      () => `${setting('cssname')} ${isDarkScreen(host.controls.form) ? 'dark-surface' : 'light-surface'}`,
    ),
    labelPosition: computed(() => setting('labelPosition')),
    controlSize: computed(() => host.controls.form.uiSize),
    borderid: uuid(),
    // Writes to the host, not to the object returned here, since readers take `borderid` from the
    // host.
    updated() {
      host.borderid = uuid()
    },
  }
}
