import { fileFieldOf } from '@/components/host/record/uploads'
import type { FormItem } from '../../item/item'
import { rowSource } from '../../item/model'

/** Where the lines of a record lack that field, no save would keep the files. */
export function hasNoPlace(item: FormItem): boolean {
  const source = rowSource(item)
  return source?.type === 'datamodel' && !(fileFieldOf(item.config) in source.items)
}
