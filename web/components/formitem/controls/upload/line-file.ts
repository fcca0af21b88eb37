import { isOn, optionsOf, type FormItem } from '../../item/item'
import { rowSource } from '../../item/model'

/** The field that knows the files: a single one its own, all classes of files that of the record. */
export const fileFieldOf = ({ config }: FormItem): string =>
  isOn(optionsOf(config).multiple) ? 'vofileid' : (config.field ?? '')

/** Where the lines of a record lack that field, no save would keep the files. */
export function hasNoPlace(item: FormItem): boolean {
  const source = rowSource(item)
  return source?.type === 'datamodel' && !(fileFieldOf(item) in source.items)
}
