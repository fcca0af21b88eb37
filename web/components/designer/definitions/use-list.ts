import { shallowReactive } from 'vue'
import { latest } from '@common/latest'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { tellFailure } from '@/lib/tell-failure'

/** What is defined for a design, as the server has it. */
export interface DefinitionRows<Row> {
  rows: readonly Row[]
  isLoading: boolean
  /** Why the newest rows are not there; the former ones stay. */
  failure: string
  load(): Promise<void>
  /** For the button that says when it is done. */
  refresh(): Promise<void>
}

export function useList<Row>(ask: () => Promise<Row[]>, failed = ''): DefinitionRows<Row> {
  const keepNewest = latest()
  const list: DefinitionRows<Row> = shallowReactive({
    rows: [],
    isLoading: false,
    failure: '',
    async load() {
      list.isLoading = true
      try {
        const rows = await keepNewest(ask())
        if (!rows) return
        list.rows = rows
        list.failure = ''
      } catch (error) {
        list.failure = failed + failureText(error)
        tellFailure(list.failure, 'hint')
      }
      list.isLoading = false
    },
    async refresh() {
      await list.load()
      if (!list.failure) toast.done('刷新完毕')
    },
  })
  return list
}
