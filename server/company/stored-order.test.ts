/*
 * Opens a copied company whose database has lost its stored order, and expects the records sorted
 * and indexed again. Each later opening starts from what the one before left in the same folder.
 */
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, it } from 'vitest'
import { companyIn } from '../setup/company-in'
import { openCompany } from './company'
import { lostFieldsOf } from './lost-fields'

const folder = mkdtempSync(join(tmpdir(), 'order-'))
afterAll(() => rmSync(folder, { recursive: true }))

it('puts the records of an older version in order, and again when letters have other places', () => {
  cpSync(fileURLToPath(new URL('../odd-company', import.meta.url)), folder, { recursive: true })
  const open = () => openCompany(join(folder, 'data'), companyIn(folder))
  // The shared beginning has twelve letters, so the cities differ only beyond the eight that
  // orderOf always places.
  const branches = ['安徽', '北京', '重庆', '上海'].map((city) => `中国建设银行股份有限公司${city}分行`)
  const names = [...branches, '重量', 'Zoe']
  const before = open()
  // Names go in backwards, so the order of entry can't pass for the expected one.
  before.script(`insert into vo_ticket (keyid, cno, name) values ${[...names]
    .reverse()
    .map((name, at) => `(${at}, ${at}, '${name}')`)
    .join()};
    alter table vo_ticket drop column zolva_order;
    drop table letter_places; drop table stored_orders; update schema_state set fingerprint = ''`)
  before.close()

  // Sorting by name makes it an opening text, which gets a stored order and indexes.
  const sort = [{ property: 'name', direction: 'asc' }]
  writeFileSync(
    join(folder, 'lists/ticket_list.json'),
    JSON.stringify({ title: 'Tickets', model: 'ticket', sort }),
  )
  // After reading, it spoils the places, lets the update trigger store orders made from them, and
  // empties the fingerprints, so the next opening must renew everything.
  const sorted = () => {
    const db = open()
    const rows = db.all<{ name: string }>('select name from vo_ticket order by zolva_order')
    const indexes = db.all("select 1 from sqlite_master where name like 'vo_ticket_by_name%'")
    const model = companyIn(folder).models.get('ticket')
    expect(model && lostFieldsOf(db, model).head).toEqual([])
    db.script("update letter_places set place = 'x'; update vo_ticket set name = name || ''")
    db.script("update stored_orders set fingerprint = ''")
    db.close()
    return [rows.map(({ name }) => name), indexes.length]
  }
  // Two indexes: one by name alone, one by maker and name.
  expect(sorted()).toEqual([names, 2])
  expect(sorted()).toEqual([names, 2])
})
