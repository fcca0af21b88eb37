import { operation, record, required } from '../core/operation'

export const frameOperations = [
  // Asked before the sign-in too: the record says where that is.
  operation('vue_getmainform', { fields: { key: required }, right: 'open' }, ({ key }, { db }) => {
    const found = db.one<{ config: string }>('select config from main_frames where key = ?', key)
    return found ? (JSON.parse(found.config) as unknown) : ''
  }),
  operation(
    'vue_savemainform',
    { fields: { key: required, config: record }, right: 'admin' },
    ({ key, config }, { db }) => {
      db.run(
        `insert into main_frames (key, config) values (?, ?)
         on conflict (key) do update set config = excluded.config`,
        key,
        JSON.stringify(config),
      )
    },
  ),
]
