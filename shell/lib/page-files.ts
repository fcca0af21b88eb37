import { onScopeDispose } from 'vue'
import { device } from '@shell/device'

/** Gives a function that takes files which are let go of with the calling page. */
export function usePageFiles(): (...paths: string[]) => void {
  const held: string[] = []
  onScopeDispose(() => device.files.release(held))
  return (...paths) => void held.push(...paths)
}
