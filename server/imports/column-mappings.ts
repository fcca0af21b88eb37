import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import type { User } from '../core/operation'
import { storeRow } from '../core/rows'
import { importFields } from './fields'

const longestLabel = 1000
/** Of one person, for all their files. */
const mostMappings = 5000

/** The fields that a person means by the columns of their files, by column title. */
export function mappingsOf(db: Db, user: User, model: string, importClass: string): Map<string, string> {
  const found = db.all<{ title: string; field: string }>(
    'select title, field from import_columns where person = ? and model = ? and class = ?',
    user.code,
    model,
    importClass,
  )
  return new Map(found.map(({ title, field }) => [title, field]))
}

/** Labels such as "电话号码>电话" say that a column has been pointed at a field; the next file needs no pointing. */
export function saveMappings(
  db: Db,
  user: User,
  {
    model,
    formid,
    importClass,
    labels,
  }: { model: DataModel; formid: string; importClass: string; labels: readonly string[] },
): void {
  const fields = new Map(importFields({ db, formid }, model).map(({ title, name }) => [title, name]))
  db.transaction(() => {
    for (const label of labels.filter(({ length }) => length <= longestLabel)) {
      const [title = '', meant = ''] = label.split('>', 2).map((part) => part.trim())
      const field = fields.get(meant)
      if (!title || !field) continue
      const column = { person: user.code, model: model.code, class: importClass, title }
      // The form itself says so. In others, this title may be another field's.
      if (title === meant)
        db.run(
          'delete from import_columns where person = ? and model = ? and class = ? and title = ?',
          ...Object.values(column),
        )
      else storeRow(db, 'import_columns', column, { field })
    }
    // Whoever misses one of the oldest points at its field again.
    db.run(
      `delete from import_columns where id in
         (select id from import_columns where person = ? order by id desc limit -1 offset ?)`,
      user.code,
      mostMappings,
    )
  })
}

export function listMappings(db: Db, user: User, model: DataModel, importClass: string) {
  const titles = new Map(importFields({ db }, model).map(({ name, title }) => [name, title]))
  return db
    .all<{ id: number; title: string; field: string }>(
      'select id, title, field from import_columns where person = ? and model = ? and class = ? order by id',
      user.code,
      model.code,
      importClass,
    )
    .map(({ id, title, field }) => ({ id, cfieldtitle: titles.get(field) ?? field, cfieldtitle1: title }))
}

export function deleteMappings(db: Db, user: User, ids: readonly number[]): void {
  db.run(
    'delete from import_columns where person = ? and id in (select value from json_each(?))',
    user.code,
    JSON.stringify(ids),
  )
}
