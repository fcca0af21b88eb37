import { reactive, toRefs } from 'vue'

/** Stored labels and choices write braces as character references; the second stands for the closing one. */
export function withBraces(text: string): string {
  return text.replaceAll('&#123;', '{').replaceAll('&#124;', '}')
}

const names = new WeakMap<object, object>()

/** A record's fields as names of a template, beside the record itself: the same object for the same record. */
export function fieldNames(record: object): object {
  const found = names.get(record) ?? { formdata: record, ...toRefs(reactive(record)) }
  names.set(record, found)
  return found
}
