import { defineAsyncComponent } from 'vue'
import type { Place } from '../types'
import { played } from './played'

export const place: Place = {
  async get() {
    if (played.position) return { ...played.position }
    const { coords } = await new Promise<GeolocationPosition>((resolve, reject) => {
      navigator.geolocation.getCurrentPosition(resolve, reject, { enableHighAccuracy: true, timeout: 15_000 })
    })
    const { default: gcoord } = await import('gcoord')
    const [longitude, latitude] = gcoord.transform<[number, number]>(
      [coords.longitude, coords.latitude],
      gcoord.WGS84,
      gcoord.GCJ02,
    )
    return { latitude, longitude, province: '', city: '', district: '', street: '', number: '' }
  },
  map: defineAsyncComponent(() => import('./MapPanel.vue')),
}
