import { computed, type StyleValue } from 'vue'
import { themeColour, withUnit } from '@/kit/design-values'
import type { HostFeature } from '../host'
import type { Look } from '../look'

export interface PortalLook extends Pick<Look, 'formStyle' | 'formstyle1' | 'labelPosition' | 'controlSize'> {
  /** Of what stands in the scrolling area. */
  readonly contentStyle: StyleValue
}

/** The look of portal pages: their settings, else those of the platform for portals. */
export const portalLook: HostFeature<PortalLook> = (host) => {
  const { globalinfo } = window
  const setting = (name: string) => String(host.controls.form[name] ?? '')
  /** Phones have a choice of their own. */
  const chosen = (name: string) => (host.ismobile && setting(`${name}1`)) || setting(name)
  const defaults = computed(() => (host.ismobile && globalinfo.portalstyle_mobile) || globalinfo.portalstyle)
  const padding = computed(() =>
    withUnit(setting(host.ismobile && globalinfo.portalstyle_mobile ? 'padding1' : 'padding')),
  )

  return {
    formStyle: computed(() => ({
      background: setting('forebgcolor') || setting('bgcolor') || themeColour(defaults.value.bgcolor),
      height: '100%',
    })),
    // Inside what scrolls, where nothing is cut off at its edge.
    formstyle1: computed(() => ({ padding: padding.value || defaults.value.margin, height: '100%' })),
    contentStyle: computed(() => ({ padding: padding.value || defaults.value.padding })),
    labelPosition: computed(() => chosen('labelPosition')),
    controlSize: computed(() => chosen('uiSize') || host.controls.form.uiSize),
  }
}
