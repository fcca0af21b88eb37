/*
 * Answers look-ups from the samples that companyOf finds for the database, and tests connections
 * by comparing them with the entries listed there. Nothing here opens a connection: a successful
 * test means that the entry is known, not that a server replied. What isn't among the samples is
 * refused where a key or an address is looked up.
 */
import { say } from '../../common/sentence'
import { companyOf } from '../company/company'
import { operation, refuse, reply, required, requiredLongText, text } from '../core/operation'

const sampleNote = '示例数据，未查询外部服务'

/** Services that exist elsewhere only: each answers with a sample and says so. */
export const lookupOperations = [
  operation(
    'sysrun_qichacha',
    { fields: { path: text, keyval: required }, right: 'user' },
    ({ keyval }, { db }) =>
      reply({ msg: sampleNote, result: { ...companyOf(db).samples.company, keyword: keyval } }),
  ),
  ...['getinvoiceveryinfo', 'verifyinvoice'].map((name) =>
    operation(name, { fields: { inv_key: required }, right: 'user' }, ({ inv_key }, { db }) =>
      reply({ msg: sampleNote, result: { ...companyOf(db).samples.invoice, inv_key } }),
    ),
  ),
  operation(
    'sysrun_formulaparainfo',
    { fields: { classcode: required }, right: 'user' },
    ({ classcode }, { db }) => {
      // A Map holds the object's own entries alone. Indexing the object itself would also find
      // inherited names such as "constructor".
      const parameters = new Map(Object.entries(companyOf(db).samples.formulaParameters))
      return parameters.get(classcode) ?? refuse(say`公式[${classcode}]不存在`)
    },
  ),
  operation(
    'sysrun_conntest',
    { fields: { connstr: requiredLongText, dbtype: text }, right: 'designer' },
    ({ connstr, dbtype }, { db }) => {
      // The connection text must match exactly. The type counts if given, and as the caller's is
      // put in lower case, the samples must have theirs so.
      const known = companyOf(db).samples.connections.some(
        (entry) => entry.connstr === connstr && (!dbtype || entry.dbtype === dbtype.toLowerCase()),
      )
      if (!known) refuse('只能测试服务器上登记的连接')
      return reply({ msg: '连接成功' })
    },
  ),
  operation('testftp', { right: 'designer', takesRest: true }, (_, { db, rest }) => {
    // The address may come under any field name; one matching value is enough.
    if (!Object.values(rest).some((value) => companyOf(db).samples.ftpHosts.includes(value))) {
      refuse('只能测试服务器上登记的 FTP 地址')
    }
    return reply({ msg: '示例地址，未真正连接' })
  }),
]
