import type { ComponentDefinition } from '../../common/wire/user-component'
import type { Db } from '../core/database'
import { operation, parseSent, record, refuse, text } from '../core/operation'
import { designLimit } from './designs'

/** Stores a component that forms share. */
export function storeComponent(db: Db, id: string, content: string, title: string): void {
  db.run(
    `insert into user_components (id, title, content) values (?, ?, ?)
     on conflict do update set title = excluded.title, content = excluded.content`,
    id,
    title,
    content,
  )
}

export const userComponentOperations = [
  operation('sysrun_getusertmp', { fields: { key: text }, right: 'user' }, ({ key }, { db }) => {
    const found = db.one(
      'select id, title as ctitle, content as ccontent from user_components where id = ?',
      key,
    )
    return found ?? null
  }),
  operation('sysrun_getusertmplist', { right: 'designer' }, (_, { db }) =>
    db.all('select id, title as ctitle from user_components order by title, id'),
  ),
  operation(
    'sysrun_saveusertmp',
    { fields: { key: text, data: record }, right: 'designer', bodyLimit: designLimit },
    async ({ key, data: { ccontent } }, { db }) => {
      const definition = (await parseSent(String(ccontent ?? ''))) as
        (ComponentDefinition & { title?: unknown }) | undefined
      if (typeof definition !== 'object') return refuse('组件定义格式无效，没有保存')
      storeComponent(db, key, String(ccontent), String(definition.title ?? ''))
    },
  ),
]
