import { reactive, toRefs } from 'vue'
import { knownOf } from '@/lib/identity'

/** Stored labels and choices write braces as character references; the second stands for the closing one. */
export function withBraces(text: string): string {
  return text.replaceAll('&#123;', '{').replaceAll('&#124;', '}')
}

/** A record's fields as names of a template, beside the record itself: the same object for the same record. */
export const fieldNames = knownOf((record): object => ({ formdata: record, ...toRefs(reactive(record)) }))
