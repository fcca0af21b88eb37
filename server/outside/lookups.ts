import { operation, refuse, reply, required, requiredLongText, text } from '../core/operation'
import { readDemoFile } from '../demo/files'

interface Samples {
  company: Record<string, unknown>
  invoice: Record<string, unknown>
  formulaParameters: Record<string, unknown[]>
  /** The only targets of connection tests. */
  connections: { connstr: string; dbtype: string }[]
  ftpHosts: string[]
}

const samples = readDemoFile<Samples>('samples.json')
const formulas = new Map(Object.entries(samples.formulaParameters))

const sampleNote = '示例数据，未查询外部服务'

/** Services that exist elsewhere only: each answers with a sample and says so. */
export const lookupOperations = [
  operation('sysrun_qichacha', { fields: { path: text, keyval: required }, right: 'user' }, ({ keyval }) =>
    reply({ msg: sampleNote, result: { ...samples.company, keyword: keyval } }),
  ),
  ...['getinvoiceveryinfo', 'verifyinvoice'].map((name) =>
    operation(name, { fields: { inv_key: required }, right: 'user' }, ({ inv_key }) =>
      reply({ msg: sampleNote, result: { ...samples.invoice, inv_key } }),
    ),
  ),
  operation(
    'sysrun_formulaparainfo',
    { fields: { classcode: required }, right: 'user' },
    ({ classcode }) => formulas.get(classcode) ?? refuse(`公式[${classcode}]不存在`),
  ),
  operation(
    'sysrun_conntest',
    { fields: { connstr: requiredLongText, dbtype: text }, right: 'designer' },
    ({ connstr, dbtype }, { db }) => {
      const known = samples.connections.some(
        (entry) => entry.connstr === connstr && (!dbtype || entry.dbtype === dbtype.toLowerCase()),
      )
      if (!known) refuse('只能测试服务器上登记的连接')
      db.one('select 1')
      return reply({ msg: '连接成功' })
    },
  ),
  operation('testftp', { right: 'designer', takesRest: true }, (_, { rest }) => {
    if (!Object.values(rest).some((value) => samples.ftpHosts.includes(value))) {
      refuse('只能测试服务器上登记的 FTP 地址')
    }
    return reply({ msg: '示例地址，未真正连接' })
  }),
]
