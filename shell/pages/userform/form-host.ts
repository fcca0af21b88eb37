import { computed, inject, type InjectionKey } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'

/** The page that holds what its fields edit. */
export interface FormHost {
  data: Record<string, unknown>
  filterdata: Record<string, unknown>
}

export const formHostKey: InjectionKey<FormHost> = Symbol('form host')

/** What can be typed or picked here. Controls of other types are left out. */
const fieldTypes = ['text', 'number', 'textarea', 'date', 'datetime', 'time', 'radiogroup']

export const isField = ({ type = '' }: ControlDescriptor): boolean => fieldTypes.includes(type)

/** A field's value in its host. Without a host nothing is kept. */
export function useFieldValue(config: () => ControlDescriptor) {
  const host = inject(formHostKey, undefined)
  const values = () => (isOn(config().isfilter) ? host?.filterdata : host?.data)
  return computed({
    get: () => values()?.[config().field ?? ''],
    set: (value) => {
      const record = values()
      if (record) record[config().field ?? ''] = value
    },
  })
}
