import { operation, record, reply, required, text } from '../core/operation'
import { saveShared, stampOf } from '../core/stamps'

const frameRow = (key: string) => ({ table: 'main_frames', key: { key } })

export const frameOperations = [
  // Asked before the sign-in too: the record says where that is.
  operation('vue_getmainform', { fields: { key: required }, right: 'open' }, ({ key }, { db }) => {
    const found = db.one<{ config: string }>('select config from main_frames where key = ?', key)
    const result = found ? (JSON.parse(found.config) as unknown) : ''
    return reply({ result, stamp: stampOf(db, frameRow(key)) })
  }),
  operation(
    'vue_savemainform',
    { fields: { key: required, config: record, stamp: text }, right: 'admin' },
    ({ key, config, stamp }, context) =>
      reply({ stamp: saveShared(frameRow(key), { config: JSON.stringify(config) }, stamp, context) }),
  ),
]
