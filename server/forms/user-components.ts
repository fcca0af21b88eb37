/*
 * Reads, lists and saves the rows of `user_components`. Reading gives a stamp along with the row,
 * and saving hands the stamp fields it was sent to `saveShared`, which gives the next stamp.
 */
import type { ComponentDefinition } from '../../common/wire/user-component'
import { operation, parseSent, record, refuse, reply, text } from '../core/operation'
import { saveShared, stamped, stampOf, type SharedRow } from '../core/stamps'
import { designLimit } from './designs'

/**
 * Reading and saving both name the row through this, so their stamps speak of the same one.
 */
const componentRow = (id: string): SharedRow => ({ table: 'user_components', key: { id } })

export const userComponentOperations = [
  operation('sysrun_getusertmp', { fields: { key: text }, right: 'user' }, ({ key }, { db }) => {
    const found = db.one<{ id: string; ctitle: string; ccontent: string }>(
      'select id, title as ctitle, content as ccontent from user_components where id = ?',
      key,
    )
    // An unknown key is no failure: the result is null, and the stamp is given all the same.
    return reply({ result: found ?? null, stamp: stampOf(db, componentRow(key)) })
  }),
  operation('sysrun_getusertmplist', { right: 'designer' }, (_, { db }) =>
    db.all<{ id: string; ctitle: string }>(
      'select id, title as ctitle from user_components order by title, id',
    ),
  ),
  operation(
    'sysrun_saveusertmp',
    {
      fields: { key: text, data: record, ...stamped },
      right: 'designer',
      changes: 'again',
      bodyLimit: designLimit,
    },
    async ({ key, data: { ccontent }, ...sent }, context) => {
      const definition = (await parseSent(String(ccontent ?? ''))) as ComponentDefinition | null | undefined
      // The parsed definition serves to check the content and to find the title. An array needs
      // its own test, because its typeof is 'object' too.
      if (!definition || typeof definition !== 'object' || Array.isArray(definition))
        return refuse('组件定义格式无效，没有保存')
      // The text is stored as it was sent, not written anew from the parsed object.
      const columns = { title: String(definition.title ?? ''), content: String(ccontent) }
      return reply({ stamp: saveShared(componentRow(key), columns, sent, context) })
    },
  ),
]
