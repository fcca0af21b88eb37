import { defineComponent, h, type PropType } from 'vue'
import { heightInBox, withUnit } from '@/kit/design-values'
import { getLang } from '@/lib/translation'
import { optionsOf, textOf, type FormItem } from '@/components/formitem/item/item'
import CaptionBox from './CaptionBox.vue'

interface PlaceholderLook {
  /** Without the grey ground. */
  plain?: boolean
  /** As large as the design says. */
  sized?: boolean
}

/** Stands on the canvas for what only a form can show: a document, another page, a film. */
export const placeholder = (text: string, { plain = false, sized = false }: PlaceholderLook = {}) =>
  defineComponent({
    props: { item: { type: Object as PropType<FormItem>, required: true } },
    setup:
      ({ item }) =>
      () => {
        const { config } = item
        const { width, height, bgcolor } = optionsOf(config)
        const size = sized && {
          width: withUnit(config.width || width),
          height: heightInBox(config.height || height),
          background: textOf(bgcolor) || undefined,
        }
        return h(CaptionBox, {
          text: getLang(text),
          plain,
          style: [size, { padding: withUnit(config.padding) }],
        })
      },
  })
