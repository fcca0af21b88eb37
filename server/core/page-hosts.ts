import { networkInterfaces } from 'node:os'

/** Bridges to containers and virtual machines, which nobody else reaches. */
const bridge =
  /^(docker|podman|br-|veth|virbr|cni|flannel|cali|lxc|lxd|vmnet|vboxnet|bridge\d{3}|vEthernet \((WSL|Default))/

/** By which names people open a server that listens at `host`: first on this machine, then from others. */
export function pageHosts(host: string, interfaces = networkInterfaces()): string[] {
  if (['127.0.0.1', '::1'].includes(host)) return ['localhost']
  if (!['0.0.0.0', '::'].includes(host)) return [host.includes(':') ? `[${host}]` : host]
  const inNetwork = Object.entries(interfaces)
    .filter(([name]) => !bridge.test(name))
    .flatMap(([, addresses = []]) => addresses)
    .filter(
      ({ internal, family, address }) => !internal && family === 'IPv4' && !address.startsWith('169.254.'),
    )
  return ['localhost', ...inNetwork.map(({ address }) => address)]
}
