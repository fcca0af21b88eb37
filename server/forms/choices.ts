import { findModel } from '../company/company'
import { bare, operation, required } from '../core/operation'

export const choiceOperations = [
  // The choices of a head or body field, for cells that take them from the model.
  operation(
    'sysrun_getvofieldenum',
    { fields: { vo: required, field: required }, right: 'user' },
    (asked, { db }) => {
      const { fields, bodies = [] } = findModel(db, asked.vo)
      const all = [...fields, ...bodies.flatMap((body) => body.fields)]
      return bare(all.find(({ name, choices }) => name === asked.field && choices)?.choices ?? [])
    },
  ),
]
