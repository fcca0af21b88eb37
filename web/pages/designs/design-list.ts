/*
 * Keeps a question (search, kind, order, page) and the server's latest answer to it as one
 * reactive object. Changing the question triggers load, which fills the found page or the fault
 * text; totals and page count are computed from the counts that came along. Nothing is loaded on
 * creation, so the first load has to be called.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { designPageSize, type DesignKind, type DesignOrder, type DesignPage } from '@common/designs'
import { latest } from '@common/latest'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'

/** What the list shows of all designs. Every change of it asks the server. */
export function createDesignList() {
  const question = reactive({
    search: '',
    kind: '' as DesignKind | '',
    order: 'saved' as DesignOrder,
    descending: true,
    page: 1,
  })
  const found = shallowRef<DesignPage>()
  const fault = ref('')
  const newest = latest()

  const allCount = computed(() => Object.values(found.value?.counts ?? {}).reduce((sum, n) => sum + n, 0))
  const countOf = (kind: DesignKind | '') => (kind ? (found.value?.counts[kind] ?? 0) : allCount.value)
  const total = computed(() => countOf(question.kind))
  const pageCount = computed(() => Math.ceil(total.value / designPageSize))

  async function load(): Promise<void> {
    // The direction is held as a boolean but sent as 1 or 0.
    const { descending, ...rest } = question
    const asked = { ...rest, descending: Number(descending) }
    try {
      const reply = await newest(callOperation('sysrun_getdesigns', asked))
      if (!reply) return
      found.value = accepted(reply).result
      fault.value = ''
      // Somebody has deleted the last page's designs.
      if (question.page > 1 && question.page > pageCount.value) question.page = Math.max(pageCount.value, 1)
    } catch (error) {
      // The designs found before stay in place beside the fault.
      fault.value = failureText(error)
    }
  }

  // Another search, kind or order starts at page 1, as the old page number belongs to another
  // result.
  watch(
    () => [question.search, question.kind, question.order, question.descending],
    () => (question.page = 1),
  )
  watch(question, load)

  return reactive({
    question,
    found,
    fault,
    total,
    pageCount,
    countOf,
    load,
    // The same order again turns the direction round. This is compared before the new order is
    // stored, or each click would count as a repeat.
    sortBy(order: DesignOrder) {
      // Whoever asks for times wants the last ones first.
      question.descending = order === question.order ? !question.descending : order === 'saved'
      question.order = order
    },
  })
}

export type DesignList = ReturnType<typeof createDesignList>
