import { allowedTypes, isOfType } from '../../common/file-types'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { formsWithModel } from '../rights/forms'
import { isMadeUp, isStored, placesOf } from './holders'
import type { FileOwner } from './owners'

/**
 * Whether files may have this key, which records then name in the field. Scripts and components upload for fields that no form
 * has a control for: there it is no text that people enter.
 */
export function isKeyOfFiles(db: Db, { model: code, field, record_key: key }: FileOwner): boolean {
  const model = companyOf(db).models.get(code)
  if (!model || !field || !placesOf(model, field).length) return true
  if (isMadeUp(key) || isStored(db, { model: code, key })) return true
  return formsWithModel(db, code).some(
    ({ uses }) => uses.uploadFields.has(field) || uses.fileColumns.some((column) => column.field === field),
  )
}

/** Whether a column that is filled with the field's files takes one of this name. Without such columns, any file goes. */
export function acceptsFile(db: Db, { model, field }: FileOwner, name: string): boolean {
  const columns = formsWithModel(db, model)
    .flatMap(({ uses }) => uses.fileColumns)
    .filter((column) => column.field === field)
  return !columns.length || columns.some((column) => isOfType(name, allowedTypes(column)))
}
