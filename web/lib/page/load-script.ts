import { asText } from '@common/heard'
import { say } from '@common/sentence'

/** Runs an outside script in the page. */
export function runScript(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    script.src = address
    script.onload = () => {
      script.remove()
      resolve()
    }
    script.onerror = () => {
      script.remove()
      reject(new Error(asText(say`脚本加载失败: ${address.split('?')[0] ?? ''}`)))
    }
    document.head.append(script)
  })
}

const loads = new Map<string, Promise<void>>()

/** Loads a library once for the page; after a failure the next caller tries again. */
export function loadScript(address: string): Promise<void> {
  const known = loads.get(address)
  if (known) return known
  const load = runScript(address)
  loads.set(address, load)
  load.catch(() => loads.delete(address))
  return load
}
