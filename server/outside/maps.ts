import { operation, RawReply, refuse, required } from '../core/operation'
import { fetchFile } from './fetch'

/** The map service's own servers by what is asked for. */
const servers: [start: string, server: string][] = [
  ['v4/map/styles', 'https://webapi.amap.com/'],
  ['v3/vectormap', 'https://fmap01.amap.com/'],
  ['', 'https://restapi.amap.com/'],
]

export function mapRequest(path: string, values: Record<string, string>, code: string): URL {
  const server = servers.find(([start]) => path.startsWith(start))?.[1] ?? ''
  const url = new URL(server + path)
  url.search = new URLSearchParams({ ...values, jscode: code }).toString()
  return url
}

/** Passes the map library's requests on with the security code, which no page ever gets. */
export const mapOperations = [
  operation(
    'mapservice',
    { fields: { servicepath: required }, right: 'user', plain: true, page: true, takesRest: true },
    async ({ servicepath }, { rest, settings }) => {
      if (!settings.mapSecurityCode) return refuse('没有设置地图服务的安全密钥')
      const url = mapRequest(servicepath, rest, settings.mapSecurityCode)
      const { status, type = 'text/plain', body } = await fetchFile(url, { hosts: [] })
      return new RawReply(body, { 'content-type': type, 'x-content-type-options': 'nosniff' }, status)
    },
  ),
]
