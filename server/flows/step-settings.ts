import type { Db, SqlValue } from '../core/database'

/** What the steps of these flows have for a setting, by "flow node", without reading the flows here. */
export function stepSettings(db: Db, name: string, flows: readonly string[]): ReadonlyMap<string, SqlValue> {
  const found = db.all<{ step: string; setting: SqlValue }>(
    `select f.id || ' ' || json_extract(node.value, '$.id') as step,
       json_extract(node.value, '$.meta.data.' || ?) as setting
     from flows f, json_each(f.graph, '$.nodeList') node
     where f.id in (select value from json_each(?)) and setting is not null`,
    name,
    JSON.stringify([...new Set(flows)].map(Number)),
  )
  return new Map(found.map(({ step, setting }) => [step, setting]))
}
