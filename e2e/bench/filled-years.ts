// Fills the data of the demo company as if it had worked for years: a million orders with their lines, and whatever
// fifty busy people leave behind in a year. A process of its own: it would go on holding the database.
import Database from 'libsql'

type Changes = Record<string, string>

function fillYears(file: string): void {
  const db = new Database(file)
  /** Stores each row of a table many times. What differs is SQL over the row and `copy`, the number of the copy. */
  function multiply(table: string, times: number, changes: Changes): void {
    const columns = db.prepare('select name from pragma_table_info(?)').pluck().all(table) as string[]
    const values = columns.map((name) => changes[name] ?? `"${name}"`)
    db.exec(`insert into ${table} with recursive copies (copy) as
        (select 1 union all select copy + 1 from copies where copy < ${times})
      select ${values.join(', ')} from copies cross join (select rowid as place, * from ${table})`)
  }

  db.exec('pragma foreign_keys = off; pragma synchronous = off; pragma cache_size = -1000000; begin')
  // Indexes are faster made over the finished rows.
  const indexes = db
    .prepare("select name, sql from sqlite_master where type = 'index' and sql is not null")
    .all() as { name: string; sql: string }[]
  for (const { name } of indexes) db.exec(`drop index ${name}`)
  const copied = (column: string) => `${column} || '-' || copy`
  const earlier = (column: string) => `date(${column}, (-730 - copy * 7) || ' days')`
  for (const [name, times] of Object.entries({ order: 500, request: 500 })) {
    // As long as all other numbers.
    const code = `printf('%s%0*d', substr(ccode, 1, 2), length(ccode) - 2, copy * 10000 + place)`
    multiply(`vo_${name}`, times, { keyid: copied('keyid'), ccode: code, ddate: earlier('ddate') })
    multiply(`vb_${name}_lines`, times, { linekey: 'null', headid: copied('headid') })
  }
  const record = { id: 'null', record_key: copied('record_key') }
  const [{ runs = 0, tasks = 0 } = {}] = db
    .prepare('select (select max(id) from flow_runs) as runs, (select max(id) from flow_tasks) as tasks')
    .all() as Record<string, number>[]
  multiply('flow_runs', 500, { ...record, id: `id + copy * ${runs}`, running: '0' })
  multiply('flow_tasks', 500, { id: `id + copy * ${tasks}`, run: `run + copy * ${runs}`, ready: '0' })
  multiply('flow_log', 500, { id: 'null', run: `run + copy * ${runs}` })
  multiply('record_log', 3000, record)
  multiply('comments', 2000, { ...record, parent: 'null' })
  // One in ten is never read.
  multiply('web_messages', 1000, {
    id: 'null',
    address: `replace(address, '&type', '-' || copy || '&type')`,
    created: `date('now', -copy || ' days') || 'T09:00:00.000Z'`,
    read: 'copy % 10 > 0',
    shown: '1',
  })

  const people = `people join departments d on d.code = department`
  const numbers = (most: number) => `(with recursive numbers (number) as
    (select 1 union all select number + 1 from numbers where number < ${most}) select number from numbers)`
  db.exec(`
    insert into record_views (target, record_key, person, time)
      select 'order', 'order-' || (number % 2000), p.code, datetime('now') from ${numbers(20_000)} cross join people p;
    insert into sessions (info, person, company, started, last_active)
      select hex(randomblob(24)), people.code, company, datetime('now'), strftime('%Y-%m-%dT%H:%M:%SZ')
      from ${numbers(1000)} cross join ${people};
    insert into saves (editkey, person, model, asked_key, attempt, record_key, stamp, added, saved)
      select hex(randomblob(16)), code, 'order', 'order-' || number, 1, 'order-' || number, '1', '{}',
      strftime('%Y-%m-%dT%H:%M:%SZ') from ${numbers(5000)} cross join people;
    insert into drafts (id, person, form, model, content, changed)
      select hex(randomblob(16)), code, 'order', 'order', json_object('note', hex(zeroblob(20000))),
      strftime('%Y-%m-%dT%H:%M:%SZ') from ${numbers(10)} cross join people;
    insert into files (id, stored_name, name, size, model, record_key, class, kind, maker, created)
      select hex(randomblob(16)), hex(randomblob(16)), '合同.pdf', 1, 'order', 'order-1-' || number, '01', 'file', code,
        strftime('%Y-%m-%dT%H:%M:%SZ') from ${numbers(5000)} cross join people;
  `)
  for (const { sql } of indexes) db.exec(sql)
  db.exec('commit')
  // `exec` would leave it open, and the server would wait for it.
  db.prepare('pragma wal_checkpoint(truncate)').all()
  db.close()
}

fillYears(process.argv[2] ?? '')
