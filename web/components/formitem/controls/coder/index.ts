import { defineControl } from '../../control'
import { textOf } from '../../item/item'
import { lazilyPlaced } from '../placed'

/** Source code in a field of the record. */
export const coder = defineControl({
  type: 'coder',
  framed: 'group',
  value: { record: 'plain' },
  // Its height is the editor's, which has its label beside it.
  box: () => ({ height: '' }),
  component: lazilyPlaced(
    () => import('@/components/widgets/zolvacode/CodeField.vue'),
    (item, config) => ({
      config,
      modelValue: textOf(item.value),
      'onUpdate:modelValue': (newer) => item.write(newer),
    }),
  ),
})
