/*
 * Makes the values with which operations that change something are asked, twice each, once for
 * every way in which an answer can get lost. An entry of `requests` pairs a person with a function
 * that gets `given` and `time`. That function first uses `ask` and `find` to bring the server into
 * a state that leaves the operation something to change, and then returns the values of the
 * request without sending it. Because both ways run against the same server, entries vary their
 * values by `time` or make what they need afresh. Operations that want a stamp go through
 * `stamped`, which loads the stamp only when the values are made.
 */
import { password } from '../harness'
import type { Values } from './pages'

/** What requests of the table are made with. */
export interface Given {
  /** Asks as a person, and loses nothing. */
  ask: (person: string, operation: string, values: Values) => Promise<{ result: never; stamp?: string }>
  /** The first value that a query finds in the server's database. */
  find: (sql: string, ...values: string[]) => string
  /**
   * Applied to `key` and `vo` of a saved file and to the text of an urging, the values that go out
   * encoded within the request.
   */
  encode: (text: string) => string
  /** The address of another server. */
  outside: string
}

/** `time` tells the two ways apart, so that each finds something to do. */
type Request = (given: Given, time: string) => Values | Promise<Values>

/**
 * Spread into the requests about one order. `sysrun_support` sets `keyid` after the spread, so it
 * asks for order-1 the first time and for order-2 the second.
 */
const order = { target: 'order', keyid: 'order-1' }
/**
 * Without nodes and links, `text` is all that differs from one save to the next. It holds the
 * time, as in "design 1", so the second way does not save what the first has already stored.
 */
const graph = (text: string) => ({ nodeList: [], linkList: [], text })
const design = (title: string) => ({ form: { title }, list: [] })

/**
 * Shared by all calls of `newRecord` and never altered. The empty `keyid` leaves the key to the
 * server, so each save can give a record of its own.
 */
const record = {
  ...{ vo: 'request', formid: 'request' },
  head: { keyid: '', ddate: '2026/03/02', cperson: '邓涛', itotal: 12000 },
  body: { request_lines: [{ cproduct: 'P0102' }] },
  bodydel: {},
}

/**
 * The key is known only from the answer. `result` has the type `never`, which fits wherever it is
 * put, so each user of `ask` names the shape that it expects and the compiler does not check it.
 */
async function newRecord({ ask }: Given): Promise<string> {
  const { result } = await ask('dengtao', 'sysrun_savevodata', record)
  return (result as { KeyID: string }).KeyID
}

const submission = (key: string) => ({ vo: 'request', key, comtype: '1', formid: 'request' })

/**
 * Saves a record and submits it as the same person, which gives a flow that waits for somebody.
 * Each call begins with a new record, so what one way does to its task leaves the other way's task
 * alone.
 */
async function newTask(given: Given) {
  const key = await newRecord(given)
  await given.ask('dengtao', 'sysrun_flowcommit', submission(key))
  // Has to come after the commit, since the run is looked up by the key of the record just
  // submitted. The highest id is the latest run of that record.
  const version = given.find('select max(id) from flow_runs where record_key = ?', key)
  // `info` packs the same facts into one text, split by carets. Key K and run 7 give
  // `request^K^head^7^sp^`, where the last caret is part of the format.
  return { key, version, nodeid: 'head', info: `request^${key}^head^${version}^sp^` }
}

/**
 * Returns the highest id among the messages to sunyue, which is the new one as long as nobody else
 * writes to her in between. The random text keeps one message from equalling another.
 */
async function newMessage({ ask, find }: Given): Promise<string> {
  await ask('zhangwei', 'SendWxMessage', { usercode: 'sunyue', msg: crypto.randomUUID() })
  return find("select max(id) from web_messages where person = 'sunyue'")
}

/**
 * Every call draws another id. Whoever needs the id after sending has to keep the object and not
 * call this again.
 */
const newMail = (title: string) => ({
  data: {
    ...{ mailfrom: '', mailto: '[lina]李娜娜', mailcc: '', content: '<p>您好</p>', innermail: '1' },
    ...{ title, id: crypto.randomUUID() },
  },
  savetype: '',
})

/**
 * The second `newMail` supplies the whole of `data`, so of the first only `savetype` is left, and
 * its id is never sent. The recipient is replaced because the mail must arrive with sunyue, who
 * deletes it.
 */
async function receivedMail({ ask, find }: Given): Promise<string> {
  await ask('zhangwei', 'sendmail', {
    ...newMail('x'),
    data: { ...newMail('x').data, mailto: '[sunyue]孙悦' },
  })
  // `find` takes the first value, so the descending rowid picks the mail that was stored last. The
  // ids of mails are texts and would not tell which is the newest.
  return find("select id from mails where owner = 'sunyue' and folder = 'inbox' order by rowid desc")
}

/** What designers share goes back with the stamp that it came with. */
const stamped =
  (load: string, place: Values, change: (text: string) => Values): Request =>
  async ({ ask }, time) => ({
    ...place,
    ...change(`design ${time}`),
    stamp: (await ask('sheji', load, place)).stamp,
  })

/**
 * Returns the stored set as the server lists it and not `ds`, which still has an empty id. The
 * deletion gets that whole object.
 */
async function newDataSet({ ask }: Given, cdscode: string) {
  const ds = { formid: 'walk', id: '', cdscode, ctype: 'userdef', csql: 'select 1 as a' }
  await ask('sheji', 'sysrun_savedatacollection', { ds })
  // Here `result` is itself a JSON text and needs parsing, unlike the objects that other
  // operations give.
  const sets = JSON.parse(
    (await ask('sheji', 'sysrun_getdatacollection', { formid: 'walk' })).result,
  ) as Values[]
  // Relies on the list ending with the set that was saved last. An empty list would give
  // undefined.
  return sets.at(-1)
}

/**
 * Only the address differs between accounts. The deletion uses it to find the id, which is empty
 * here.
 */
const account = (email: string) => ({
  ...{ id: '', email, defaccount: 'true', emailpwd: 'right', autodel: 'false' },
  ...{ pop3: 'imap.example.com', popssl: 'true', popport: 993 },
  ...{ smtp: 'smtp.example.com', smtpssl: 'true', smtpport: 465 },
})

/** By whom and with what each operation is asked that changes something. */
export const requests: Record<string, [person: string, Request]> = {
  savepwd: [
    'liuyang',
    (_, time) => ({ user: 'liuyang', oldpwd: passwordOf(time), pwd: passwordOf(time, 1) }),
  ],
  saveUserPwdForApp: [
    'guojing',
    (_, time) => ({ usercode: 'guojing', pwd: passwordOf(time), pwd1: passwordOf(time, 1) }),
  ],
  sysrun_savemycorp: ['zhangwei', (_, time) => ({ corpcode: time === '1' ? '02' : '01' })],
  sysrun_menulog: ['sunyue', () => ({ menucode: '10010101' })],
  sysrun_menufav: ['sunyue', (_, time) => ({ menucode: '10010101', bfav: time === '1' ? '1' : '0' })],
  sysrun_hidwebmsg: ['sunyue', async (given) => ({ keys: await newMessage(given) })],
  vue_savemainform: [
    'admin',
    stamped('vue_getmainform', { key: 'demo' }, (title) => ({ config: { title } })),
  ],
  sysrun_deletefile: [
    'sunyue',
    async ({ ask, encode }) => {
      // The random key gives the file a place of its own in each way.
      const place = { key: encode(crypto.randomUUID()), vo: encode('order'), imgurl: '%' }
      // The answer is a list with one entry for each file, and this request sends one.
      const [file] = (await ask('sunyue', 'sysrun_savewxfile', place)).result as { fileid: string }[]
      return { fileid: file?.fileid }
    },
  ],
  sysrun_savewxfile: [
    'sunyue',
    ({ encode }) => ({ key: encode(crypto.randomUUID()), vo: encode('order'), imgurl: '%' }),
  ],
  savevodocument: ['dengtao', newDocument],
  sysrun_savevodocument: ['dengtao', newDocument],
  sysrun_builddoc: [
    'lina',
    ({ find }, time) => ({
      keyid: find('select keyid from vo_order'),
      tempid: 'contract',
      path: `doc/walk${time}`,
    }),
  ],
  execrespone: ['chenhai', () => ({ rescode: 'creditcheck', customer: 'C0001', amount: '1' })],
  execrespone1: ['chenhai', () => ({ rescode: 'creditcheck', customer: 'C0001', amount: '1' })],
  docompute: ['chenhai', () => ({ code: 'creditcheck', customer: 'C0001', amount: '1' })],
  exreflection: [
    'sheji',
    () => ({ classname: 'Calendar', method: 'WorkingDays', para: '2026-03-01,2026-03-31' }),
  ],
  sysrun_savecss: ['sheji', stamped('sysrun_getcss', { stamp: '1' }, (data) => ({ data: `/* ${data} */` }))],
  vue_savedesignmodel: [
    'sheji',
    stamped('vue_getdesignmodel', { formid: 'walk' }, (title) => ({ formctl: design(title), btnstatus: [] })),
  ],
  vue_savedesignmodelpart: [
    'sheji',
    stamped('vue_getdesignmodelpart', { formid: 'low_stock' }, (title) => ({ formctl: design(title) })),
  ],
  sysrun_deletetempdata: [
    'sunyue',
    async ({ ask }) => ({
      keyid: (
        await ask('sunyue', 'sysrun_savetempdata', { formid: 'order', vo: 'order', keyid: '', data: {} })
      ).result,
    }),
  ],
  sysrun_savefiltersolution: ['sunyue', (_, time) => newSolution(time)],
  sysrun_delfiltersolution: [
    'sunyue',
    async ({ ask }) => ({ key: (await ask('sunyue', 'sysrun_savefiltersolution', newSolution('x'))).result }),
  ],
  saveuserdefcolumndata: [
    'sunyue',
    (_, field) => ({ gridkey: 'g', formid: 'order_list', data: [{ field }] }),
  ],
  clearuserdefcolumndata: [
    'sunyue',
    async ({ ask }) => {
      // Grid h is kept apart from grid g, whose columns `saveuserdefcolumndata` stores, so
      // clearing one does not undo the other. Saving first gives the clearing something to remove.
      const grid = { gridkey: 'h', formid: 'order_list' }
      await ask('sunyue', 'saveuserdefcolumndata', { ...grid, data: [{ field: 'a' }] })
      return grid
    },
  ],
  sysrun_saveusertmp: [
    'sheji',
    stamped('sysrun_getusertmp', { key: 'order_summary' }, (title) => ({
      data: { ccontent: JSON.stringify({ title }) },
    })),
  ],
  sysrun_saveheadhiddenfield: ['sunyue', (_, time) => ({ formid: 'order', data: [`field${time}`] })],
  sysrun_editform: ['sheji', (_, time) => ({ formid: time === '1' ? 'customer' : 'product' })],
  sysrun_commitform: [
    'sheji',
    async ({ ask }) => {
      // Begins the editing of the form, so that the commit has an edit to finish. The entry for
      // `sysrun_editform` takes customer and product and leaves walk to this one.
      await ask('sheji', 'sysrun_editform', { formid: 'walk' })
      return { formid: 'walk' }
    },
  ],
  sysrun_deldatacollection: [
    'sheji',
    async (given, time) => ({ ds: await newDataSet(given, `gone${time}`) }),
  ],
  vue_saveformpara: ['sheji', (_, time) => ({ formid: 'walk', parainfo: { cparaname: `para${time}` } })],
  vue_delformpara: [
    'sheji',
    async ({ ask }) => {
      // The same name serves both ways: the first deletes the parameter, and the second saves it
      // again before its own deletion.
      await ask('sheji', 'vue_saveformpara', { formid: 'walk', parainfo: { cparaname: 'gone' } })
      return { formid: 'walk', paraname: 'gone' }
    },
  ],
  sysrun_savecodedemo: ['sheji', stamped('sysrun_getcodedemo', {}, (text) => ({ doc: [text] }))],
  sysrun_savecommentapprove: [
    'zhangwei',
    async ({ ask }, time) => {
      // sunyue writes the comment and zhangwei approves it, so making it and the request itself
      // are asked by different people.
      const comment = {
        ccontent: time,
        cparentid: '',
        csourceid: 'order-1',
        ctarget: 'order',
        ctousercode: '',
      }
      // The approval names the comment by the id that the server gave it on saving.
      return { keyid: ((await ask('sunyue', 'sysrun_savecomment', { comment })).result as { id: string }).id }
    },
  ],
  sysrun_support: ['sunyue', (_, time) => ({ ...order, keyid: `order-${time}` })],
  sysrun_savecount: ['sunyue', () => ({ ...order, logtype: 'write' })],
  sysrun_deldatatag: [
    'sunyue',
    async ({ ask }) => {
      // Puts the tag on the very order that `order` names. Saving calls the fields `ctarget`,
      // `ckeyid` and `ctagcode`, deleting calls them `target`, `keyid` and `tagcode`, and the
      // values must agree.
      await ask('sunyue', 'sysrun_savedatatag', {
        data: { ctarget: 'order', ckeyid: 'order-1', ctagcode: 'gone' },
      })
      return { ...order, tagcode: 'gone' }
    },
  ],
  sysrun_saveschedule: [
    'sunyue',
    (_, time) => ({ data: { scheduletype: 'd', curl: `/show?formid=order&key=${time}` } }),
  ],
  editflow: [
    'sheji',
    ({ find }) => {
      // Removes a draft that the way before may have left, so that the operation starts without
      // one. `returning` is there because `find` reads a value, which a plain delete does not
      // give.
      find("delete from flow_drafts where model = 'request' returning model")
      return { key: 'request' }
    },
  ],
  sysrun_approveread: [
    'wufang',
    ({ find }) => ({
      keys: find(
        "update flow_tasks set state = '未读' where kind = 'notice' and person = 'wufang' returning id",
      ),
    }),
  ],
  sysrun_flowgetback: [
    'huangbo',
    async (given) => {
      // Only what has been decided can be taken back, so huangbo first passes the new task and the
      // request then names it.
      const { info, version } = await newTask(given)
      await given.ask('huangbo', 'sysrun_flowvery', { info, ispass: '1', memo: '好' })
      // The two placeholders are filled in order, run and then person. Both are needed, since
      // huangbo has tasks in other runs too.
      return { ver: given.find('select id from flow_tasks where run = ? and person = ?', version, 'huangbo') }
    },
  ],
  setmsgcardread: ['sunyue', async (given) => ({ keyid: await newMessage(given) })],
  sysrun_backveryvoucher: [
    'huangbo',
    async (given) => ({ info: (await newTask(given)).info, ispass: '2', memo: '不' }),
  ],
  sysrun_saveflowcheck: [
    'huangbo',
    async (given) => ({
      ...(await taskOf(given)),
      percode: 'liuyang',
      memo: '看',
      cktype: 'cur',
      verytype: 'all',
    }),
  ],
  sysrun_saveflowredirect: [
    'huangbo',
    async (given) => ({ ...(await taskOf(given)), percode: 'majie', memo: '看' }),
  ],
  sysrun_flowholdup: ['huangbo', taskOf],
  saveflowmsg: [
    'dengtao',
    async (given) => {
      // The urging goes to huangbo, who in other entries acts on tasks made by `newTask`, while
      // the sender dengtao is the one who submitted.
      const { key, version, nodeid } = await newTask(given)
      const urging = { voucherno: 'request', key, version, nodeid, veryoper: 'huangbo', level: 'h' }
      return { ...urging, msg: given.encode('客户在等') }
    },
  ],
  sysrun_vouchervery: [
    'zhangwei',
    ({ find }, time) => ({
      vo: 'customer',
      key: find(`select keyid from vo_customer where ccode = 'C000${time}'`),
      vtype: '1',
    }),
  ],
  sysrun_saveflowmap: [
    'sheji',
    stamped('sysrun_getflowmap', { flowcode: 'sales_map' }, (text) => ({ data: graph(text) })),
  ],
  sysrun_saveruleflow: [
    'sheji',
    stamped('sysrun_getruleflow', { flowcode: 'order_rules' }, (text) => ({ data: graph(text) })),
  ],
  sysrun_savepro: ['sheji', (_, time) => ({ code: `process${time}`, name: '流程', memo: '' })],
  sysrun_saveprodata: [
    'sheji',
    stamped('sysrun_getpro', { code: 'customer_sales' }, (text) => ({ data: graph(text) })),
  ],
  sysrun_processpub: ['sheji', publication('sysrun_saveprodata', 'customer_sales')],
  sysrun_saveproflowdata: [
    'sheji',
    stamped('sysrun_getproflow', { code: 'monthly_sales' }, (text) => ({ data: graph(text) })),
  ],
  sysrun_processflowpub: ['sheji', publication('sysrun_saveproflowdata', 'monthly_sales')],
  uploadimportdatacheck: [
    'sunyue',
    (_, time) => ({ vo: 'customer', data: '[]', colref: `手机${time}>电话`, class: 'a' }),
  ],
  savebatchImportdatapre: [
    'sunyue',
    (_, guid) => ({ vo: 'customer', data: [{ ccode: `N001${guid}`, cname: '书店' }], guid }),
  ],
  savebatchimportdata: [
    'sunyue',
    (_, time) => ({ vo: 'customer', data: [{ ccode: `N000${time}`, cname: '书店' }], bfast: '0' }),
  ],
  sysrun_delbatchcolalias: [
    'sunyue',
    async ({ ask, find }) => {
      // Class b occurs nowhere else in this table, so the query below cannot hit the columns that
      // `uploadimportdatacheck` stores under class a.
      await ask('sunyue', 'uploadimportdatacheck', {
        vo: 'customer',
        data: '[]',
        colref: '旧>电话',
        class: 'b',
      })
      return { ids: find("select id from import_columns where class = 'b'") }
    },
  ],
  SendWxMessage: ['zhangwei', () => ({ usercode: 'sunyue', msg: '请看报价' })],
  GetContentFromUrl: ['sheji', ({ outside }, a) => ({ url: outside, para: { a }, method: 'post' })],
  callwebapi: [
    'sheji',
    ({ outside }, a) => ({ data: { url: outside, method: 'post', formdata: { a }, posttype: 'form' } }),
  ],
  sysrun_savemailaccount: ['sunyue', (_, time) => ({ data: account(`sun${time}@example.com`) })],
  sysrun_deletemailaccount: [
    'sunyue',
    async ({ ask, find }) => {
      // Both ways use the same address, because the first account is gone before the second is
      // saved.
      await ask('sunyue', 'sysrun_savemailaccount', { data: account('gone@example.com') })
      return { mailid: find("select id from mail_accounts where email = 'gone@example.com'") }
    },
  ],
  delmail: ['sunyue', async (given) => ({ mailids: await receivedMail(given) })],
  delmail1: [
    'sunyue',
    async (given) => {
      const mailids = await receivedMail(given)
      // `delmail1` is asked about a mail that `delmail` has already deleted once, so this step has
      // to come before the values are returned.
      await given.ask('sunyue', 'delmail', { mailids })
      return { mailids }
    },
  ],
  delmysent: [
    'sunyue',
    async ({ ask }) => {
      // Kept in a variable because its id names the sent mail in the deletion. A second call would
      // give an id that no mail has.
      const mail = newMail('旧')
      await ask('sunyue', 'sendmail', mail)
      return { keys: mail.data.id }
    },
  ],
  savetmp: ['sunyue', (_, ctemplate) => ({ data: { bactive: '1', ctemplate } })],
  sysrun_setmsgread: ['sunyue', async (given) => ({ key: await newMessage(given) })],
  sysrun_delwxmsg: ['sunyue', async (given) => ({ ids: await newMessage(given) })],
  sysrun_saveappmsg: ['sunyue', (_, msg) => ({ code: 'sunyue', msg })],
  sysrun_savecheck: [
    'sunyue',
    () => ({
      data: {
        ...{
          copercode: 'sunyue',
          cworkcode: 'OUT',
          ctype: '02',
          timeid: '',
          clocktype: '',
          fileguid: crypto.randomUUID(),
        },
        ...{ ilatitude: '31.2308', ilongitude: '121.4741', idistance: '12.50', caddr: '东湖路 1 号' },
      },
    }),
  ],
  sysrun_clearlogin: ['wufang', () => ({ usercode: 'wufang' })],
}

/**
 * A function declaration and not a constant, because `requests` names it while the module is still
 * loading, before this line is reached. The same holds for `taskOf` and `publication`. `text`
 * becomes the content of the uploaded file, and the other values go into the address.
 */
async function newDocument(given: Given): Promise<Values> {
  return { key: await newRecord(given), vo: 'request', f: 'bdoc', mode: 'blob', text: '合同' }
}

/**
 * Passes on only what names the task. The key and `info` stay behind, since the operations that
 * use this take run and node separately.
 */
async function taskOf(given: Given): Promise<Values> {
  const { version, nodeid } = await newTask(given)
  return { version, nodeid }
}

/**
 * Called while `requests` is being built, but what it returns runs only when a request is made. It
 * saves a changed graph first, so that each publication has something new to publish.
 */
function publication(save: string, code: string): Request {
  return async ({ ask, find }, text) => {
    const data = find('select graph from processing_flows where code = ?', code)
    // The stored graph is kept and only its `text` replaced, which works because `text` comes
    // after the spread. With time 1 the flow is saved with the text "1", with time 2 with "2".
    await ask('sheji', save, { code, data: { ...(JSON.parse(data) as object), text }, paralist: '' })
    return { code }
  }
}

const newSolution = (name: string) => ({
  ...{ formid: 'order_list', name },
  data: { id: '', gridkey: 'g', name, items: [{ field: 'ccode' }] },
})

/** The first is that of the demo. */
const passwords = [password, 'green-River-3', 'plum-Tree-7']
/**
 * Each way begins with the password that the one before has set, so they must run in order. Time 1
 * changes passwords[0] to passwords[1], and time 2 changes passwords[1] to passwords[2]. A third
 * time would find no new password and give undefined.
 */
const passwordOf = (time: string, later = 0) => passwords[Number(time) - 1 + later]
