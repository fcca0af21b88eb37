/*
 * Builds a device from the real one, with the parts that testers control replaced. Most
 * replacements read the `played` settings at the moment of use, so a change in the panel works
 * without a reload. Photos and position fall back to the real device when nothing is set for them,
 * while the clock, Bluetooth, the reader and the notices are replaced outright.
 */
import { defineAsyncComponent, watch } from 'vue'
import type { Device } from '../../types'
import { playedClock } from './clock'
import { playedNotices } from './notices'
import { drawPicture } from './pictures'
import { playedPrinter } from './printer'
import { listenToReader } from './reader'
import { played } from './settings'

/** The browser for testers: what they set in the test panel is played, the rest stays real. */
export function playOver(real: Device): Device {
  // The replacements call these originals; going through the new object would lead them back to
  // themselves.
  const { net, files, media, scanner, place, push, phone } = real

  const unlessOffline =
    <Given extends unknown[], Result>(work: (...given: Given) => Promise<Result>) =>
    async (...given: Given): Promise<Result> => {
      // The check is made at each call, and being in an async function it rejects like a lost
      // connection instead of throwing at the caller.
      if (played.isOffline) throw new Error('offline')
      return work(...given)
    }
  const isOnline = () => net.isOnline() && !played.isOffline

  return {
    ...real,
    clock: playedClock,
    net: {
      ...net,
      request: unlessOffline(net.request),
      isOnline,
      onChange(handler) {
        const tell = () => handler(isOnline())
        // The panel's switch fires no browser event, so both sources are watched. `tell` works out
        // the combined state anew: a real reconnect while offline is played still reports false.
        const stops = [watch(() => played.isOffline, tell), net.onChange(tell)]
        return () => stops.forEach((stop) => stop())
      },
    },
    files: { ...files, upload: unlessOffline(files.upload), download: unlessOffline(files.download) },
    media: {
      ...media,
      takePhoto: () => (played.hasTestPictures ? drawPicture() : media.takePhoto()),
      async pickPictures(options) {
        if (!played.hasTestPictures) return media.pickPictures(options)
        // One drawn picture is the whole choice, whatever count the options ask for.
        const picture = await drawPicture()
        return picture ? [picture] : []
      },
    },
    scanner: { ...scanner, listen: listenToReader },
    bluetooth: playedPrinter,
    place: { ...place, get: async () => (played.position ? { ...played.position } : place.get()) },
    push: { ...push, ...playedNotices },
    phone: {
      ...phone,
      // These are getters because a plain property would keep the value from when the device was
      // built.
      get brand() {
        return played.brand
      },
      get model() {
        return played.model
      },
      get system() {
        return played.system
      },
      onForegroundChange(handler) {
        // Whoever sets a phone's clock leaves the app for it.
        const tell = () => handler(phone.isForeground())
        // A change of the clock offset is reported like a return to the app, so that handlers
        // check the time again.
        const stops = [watch(() => played.clockOffset, tell), phone.onForegroundChange(handler)]
        return () => stops.forEach((stop) => stop())
      },
    },
    testPanel: defineAsyncComponent(() => import('./TestPanel.vue')),
  }
}
