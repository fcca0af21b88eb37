import { inject, provide, type InjectionKey } from 'vue'
import { bodyOf, type ApprovalFlow, type FieldRight } from '@common/flow/approval'
import type { createFieldValues } from './field-values'

/** What is approved, for all that is opened from a node's settings. */
export interface ModelFields {
  /** Nothing while they are on their way, or have not come. */
  readonly list: readonly FieldRight[] | undefined
  reload(): void
  /** The drawing that the node stands in. */
  readonly flow: ApprovalFlow
  valuesOf: ReturnType<typeof createFieldValues>
}

const key: InjectionKey<ModelFields> = Symbol('fields')

export const provideFields = (fields: ModelFields) => provide(key, fields)

export function useFields(): ModelFields {
  const fields = inject(key)
  if (!fields) throw new Error('Settings of a node need the fields of its model')
  return fields
}

/** The bodies by name, with their titles and fields; the head's name is empty. */
export interface FieldGroup {
  table: string
  title: string
  fields: FieldRight[]
}

export function groupsOf(list: readonly FieldRight[] = []): FieldGroup[] {
  const groups = new Map<string, FieldGroup>([['', { table: '', title: '表头字段', fields: [] }]])
  for (const field of list) {
    const table = bodyOf(field)
    const group = groups.get(table) ?? { table, title: field.Tabtext || table, fields: [] }
    group.fields.push(field)
    groups.set(table, group)
  }
  return [...groups.values()]
}
