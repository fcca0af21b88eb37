import { ref, toRaw, watch, type Ref } from 'vue'
import { useHost, type Row } from '@/components/host'

/**
 * The record that a component stands in, or the row. When the page's next record comes, what its user did in it stays; with
 * another row it starts anew.
 */
export function useRecord(given: () => Row, startAnew: (row: Row, before: Row) => void): Ref<Row> {
  const host = useHost()
  const record = ref(given())
  watch(given, (row, before) => {
    record.value = row
    if (toRaw(row) !== toRaw(host?.data)) startAnew(row, before)
  })
  return record
}
