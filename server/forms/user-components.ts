import type { ComponentDefinition } from '../../common/wire/user-component'
import type { Db } from '../core/database'
import { operation, parseSent, record, refuse, text } from '../core/operation'
import { designLimit } from './designs'

interface StoredComponent {
  id: string
  title: string
  content: string
  saved?: string
  saver?: string
}

/** Stores a component that forms share, and who saved it when. */
export function storeComponent(db: Db, component: StoredComponent): void {
  const { id, title, content, saved = '', saver = '' } = component
  db.run(
    `insert into user_components (id, title, content, saved, saver) values (?, ?, ?, ?, ?)
     on conflict do update set title = excluded.title, content = excluded.content, saved = excluded.saved,
       saver = excluded.saver`,
    id,
    title,
    content,
    saved,
    saver,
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
    async ({ key, data: { ccontent } }, { db, user, now }) => {
      const definition = (await parseSent(String(ccontent ?? ''))) as ComponentDefinition | null | undefined
      if (!definition || typeof definition !== 'object' || Array.isArray(definition))
        return refuse('组件定义格式无效，没有保存')
      storeComponent(db, {
        id: key,
        title: String(definition.title ?? ''),
        content: String(ccontent),
        saved: now.toISOString(),
        saver: user.code,
      })
    },
  ),
]
