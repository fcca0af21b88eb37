import { computed } from 'vue'
import { isOn, walkControls } from '@common/design'
import type { HostFeature } from '@/components/host'
import { portalWalks, type PortalWalks } from '@/components/host/portal'

/** The controls of a screen by what they are. Widgets with data have marked themselves for this in the designer. */
export const screenWalks: HostFeature<PortalWalks> = (host) => ({
  ...portalWalks(host),
  dataControls: computed(() =>
    [...walkControls(host.controls.list)].filter(({ type, scflag }) => type === 'marquee' || isOn(scflag)),
  ),
})
