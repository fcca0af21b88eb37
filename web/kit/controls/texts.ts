import { shallowRef } from 'vue'
import texts from 'element-plus/es/locale/lang/en'

/** The kit's own texts. What is drawn before the Chinese ones have come changes with them. */
const current = shallowRef(texts.el)
Object.defineProperty(texts, 'el', {
  get: () => current.value,
  set: (later: typeof texts.el) => (current.value = later),
})
