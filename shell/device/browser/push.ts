import type { Push } from '../types'

const nothing = () => undefined

/** No server sends notices to a browser, which therefore has no id for them. */
export const push: Push = {
  clientId: async () => '',
  onReceive: () => nothing,
  onTap: () => nothing,
  addChannel: nothing,
  setBadge(count) {
    const { setAppBadge, clearAppBadge } = navigator as Partial<Navigator>
    void (count ? setAppBadge?.call(navigator, count) : clearAppBadge?.call(navigator))?.catch(nothing)
  },
}
