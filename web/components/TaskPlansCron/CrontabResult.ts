/*
 * Watches both props, from setup on, and at each change turns an expression and a count into
 * translated texts that leave through `change`.
 */
import { defineComponent, watch } from 'vue'
import { previewTexts } from '@common/cron/run-times'
import { getLang } from '@/lib/translation'

/** Reports the next run times of the expression `ex`, `times` of them. It draws nothing. */
export const CrontabResult = defineComponent({
  props: {
    ex: { type: String, required: true },
    times: { type: Number, required: true },
  },
  emits: { change: (list: string[], times: number) => Boolean(list && times) },
  setup(props, { emit }) {
    let most = 20
    watch(
      () => [props.ex, props.times] as const,
      ([ex, times]) => {
        // A count below 1 or NaN keeps the last good one, at first 20.
        if (times >= 1) most = times
        // An empty expression emits nothing, so a listener keeps its former list.
        if (ex)
          emit(
            'change',
            previewTexts(ex, most, new Date()).map((text) => getLang(text)),
            most,
          )
      },
      { immediate: true },
    )
    return () => null
  },
})
