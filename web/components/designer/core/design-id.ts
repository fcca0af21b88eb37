import { computed, watch, type ComputedRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { uuid } from '@/lib/format/keys'

/**
 * The id of the design that the page's address names. One that is begun without an id gets it here, and its address
 * too, so that it is there again when the page is loaded once more.
 */
export function useDesignId(): ComputedRef<string> {
  const route = useRoute()
  const router = useRouter()
  /** Two paths may lead to this page. */
  const pageAt = () => route.matched[0]?.components?.default
  const page = pageAt()
  const addressed = () => String(route.query.formid ?? '')
  const id = computed<string>((before) => {
    const isLeaving = before && pageAt() !== page
    return isLeaving ? before : addressed() || uuid()
  })
  watch(
    id,
    (formid) => {
      if (!addressed()) void router.replace({ query: { ...route.query, formid } })
    },
    { immediate: true },
  )
  return id
}
