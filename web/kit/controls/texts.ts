import { shallowReactive } from 'vue'
import texts from 'element-plus/es/locale/lang/en'

/** The kit's own texts. What is drawn before the Chinese ones have come changes with them. */
const current = shallowReactive({ ...texts })
for (const part of Object.keys(texts)) {
  Object.defineProperty(texts, part, {
    get: (): unknown => Reflect.get(current, part),
    set: (later: unknown) => Reflect.set(current, part, later),
  })
}

export { texts }
