import { ref, type Ref } from 'vue'
import { failureText } from './request/failure'

/** For what a component shows: `fault` says why it did not come, until it is loaded again. */
export function useLoad(work: () => Promise<unknown>): { fault: Ref<string>; load: () => Promise<void> } {
  const fault = ref('')
  async function load(): Promise<void> {
    fault.value = ''
    try {
      await work()
    } catch (error) {
      fault.value = failureText(error)
    }
  }
  return { fault, load }
}
