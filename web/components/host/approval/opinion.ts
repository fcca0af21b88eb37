import { computed, ref, type WritableComputedRef } from 'vue'
import { getLang } from '@/lib/translation'

/**
 * An opinion in its box. What was suggested is read in the user's language and stored as it was written; what the user
 * types stays as it is.
 */
export function opinionBox(
  opinion: { get(): string; set(text: string): void },
  suggestions: () => readonly unknown[],
): WritableComputedRef<string> {
  const typed = ref<string>()
  return computed({
    get() {
      const text = opinion.get()
      return text !== typed.value && suggestions().includes(text) ? getLang(text) : text
    },
    set(text) {
      typed.value = text
      opinion.set(text)
    },
  })
}
