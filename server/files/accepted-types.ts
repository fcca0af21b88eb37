import { allowedTypes, isOfType } from '../../common/file-types'
import type { Db } from '../core/database'
import { formsWithModel } from '../rights/forms'
import type { FileOwner } from './owners'

/** Whether a column that is filled with the field's files takes one of this name. Without such columns, any file goes. */
export function acceptsFile(db: Db, { model, field }: FileOwner, name: string): boolean {
  const columns = formsWithModel(db, model)
    .flatMap(({ uses }) => uses.fileColumns)
    .filter((column) => column.field === field)
  return !columns.length || columns.some((column) => isOfType(name, allowedTypes(column)))
}
