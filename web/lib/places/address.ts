/*
 * Turns a position into a named place and hands it to a callback. With a key in `window.geokey` a
 * geocoding service is asked by JSONP and its reply reshaped; without one a fixed sample keeps the
 * given coordinates. The callback runs only when there is a place, so after a failure the user
 * sees a message box and the caller hears nothing.
 */
import { alertBox } from '../messages'
import type { Place } from '../platforms/platform'
import { settings } from '../settings'
import { jsonp } from './jsonp'

interface GeocoderReply {
  status: number
  result: {
    address_component: { province: string; city: string }
    formatted_addresses: { rough: string; recommend: string }
    location: { lat: number; lng: number }
  }
}

/** Names the place at a position, which is latitude, "," and longitude. */
export async function getAddress(position: string, onPlace: (place: Place) => void): Promise<void> {
  const place = window.geokey ? await askGeocoder(position, window.geokey) : samplePlace(position)
  if (place) onPlace(place)
}

async function askGeocoder(position: string, key: string): Promise<Place | undefined> {
  const service = settings().geocoderUrl || 'https://apis.map.qq.com/ws/geocoder/v1/'
  try {
    // A time-out and a script that fails to load both reject here and end in the catch below.
    const reply = await jsonp<GeocoderReply>(service, { location: position, key, output: 'jsonp' })
    if (window.wxdebug) void alertBox('逆地理解析结果:' + JSON.stringify(reply))
    if (reply.status === 0) return placeOf(reply.result)
    void alertBox(JSON.stringify(reply))
  } catch (error) {
    void alertBox(String(error))
  }
  return undefined
}

function placeOf({ address_component, formatted_addresses, location }: GeocoderReply['result']): Place {
  return {
    name: `${address_component.province} ${address_component.city}${formatted_addresses.rough}`,
    address: formatted_addresses.recommend,
    lat: location.lat,
    lng: location.lng,
  }
}

/** Stands in while the deployment has no key for the service. */
function samplePlace(position: string): Place {
  // "39.9,116.4" gives lat 39.9 and lng 116.4; a missing part counts as 0.
  const [lat = 0, lng = 0] = position.split(',').map(Number)
  return { name: '示例位置', address: '示例地址(未设置位置服务)', lat, lng }
}
