import { defineComponent, nextTick, onMounted, shallowRef } from 'vue'
import { templateOf, type Template } from './templates'

/** Shows one template over one scope. What the template calls `ref` is found in the `$refs` of this component. */
export const TemplateView = defineComponent({
  props: {
    text: { type: String, required: true },
    scope: { type: Object, required: true },
    /** It stays as it is for now, whatever happens to its values. */
    isHeld: Boolean,
  },
  emits: {
    /** The template stands in the page. */
    ready: () => true,
    /** Its text is no template. */
    fault: (error: unknown) => Boolean(error),
  },
  setup(props, { emit }) {
    const found = templateOf(props.text)
    const template = shallowRef<Template>()
    const cache: unknown[] = []

    async function show(): Promise<void> {
      template.value = await found
      await nextTick()
    }

    if (!(found instanceof Promise)) template.value = found
    onMounted(() => {
      show().then(
        () => emit('ready'),
        (error: unknown) => emit('fault', error),
      )
    })
    let drawn: ReturnType<Template['draw']> | undefined
    return () => (props.isHeld && drawn) || (drawn = template.value?.draw(props.scope, cache))
  },
})
