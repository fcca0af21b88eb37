import { onBeforeUpdate, onErrorCaptured, onUnmounted, ref, type Ref } from 'vue'
import { failureText } from '@/lib/request/failure'
import './template-fault.css'

/** What the framework calls a failed drawing: in development, and in a build. */
const drawing = /^render function$|#runtime-1$/

/**
 * For the component around a `TemplateView`: why its template can't be drawn, to be shown in the template's place. It
 * is no message, since a template may fail only until its data has come.
 */
export function useTemplateFault(title: () => string): {
  fault: Ref<string>
  showFault(error: unknown): void
} {
  const fault = ref('')
  let watched: WeakSet<object> | undefined

  function showFault(error: unknown): void {
    console.error(title(), error)
    fault.value = `${title()}:${failureText(error)}`
  }

  const clear = () => void (fault.value = '')

  onErrorCaptured((error, failed, info) => {
    if (!failed || !drawing.test(info)) return true
    showFault(error)
    watched ??= new WeakSet()
    if (!watched.has(failed.$)) {
      watched.add(failed.$)
      onBeforeUpdate(clear, failed.$)
      onUnmounted(clear, failed.$)
    }
    return false
  })

  return { fault, showFault }
}
