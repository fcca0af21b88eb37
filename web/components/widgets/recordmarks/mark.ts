import { computed, type ComputedRef } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { useHost, type Host, type Row } from '@/components/host'
import { recordKey } from '@/components/host/record-key'

export interface MarkProps {
  config: ControlDescriptor
  /** The record that is marked; the form's without it. */
  parentrow?: Row
  /** In the designer, where nothing reaches the server. */
  bdev?: boolean
}

export interface MarkedRecord {
  host: Host | null
  /** Empty while there is no record. */
  keyid: ComputedRef<string>
}

/** The record that a control marks, found by the value of its key field. */
export function useMarkedRecord(props: Readonly<MarkProps>, keyField: () => string): MarkedRecord {
  const host = useHost()
  const keyid = computed(() => {
    if (props.bdev) return ''
    const [field, { parentrow }] = [keyField(), props]
    return parentrow
      ? recordKey(host, field, parentrow[field])
      : recordKey(host, field, host?.data[field]).trim()
  })
  return { host, keyid }
}
