import { askAddress, dataOf, userDefRows } from '@/lib/actions/data-sets'
import { copyCurrent, type Host, type Row } from '@/components/host'

/**
 * The rows below a node, or those of the top level when there is no parent. The data set's parameters keep the parent;
 * they may be shared with other data sets and so are replaced, not changed. Nothing after a refusal, which the user reads.
 */
export async function loadRows(form: Host, code: string, parent: unknown): Promise<Row[] | undefined> {
  // Models and lists may have the same code.
  const kind = form.dsconfig.find(
    ({ DsCode, DataType }) => DsCode === code && ['userdef', 'ajax'].includes(DataType),
  )?.DataType
  if (kind === 'userdef') {
    const params = Object.assign(copyCurrent(form.filterpara[code] ?? {}), { code: parent })
    form.filterpara[code] = params
    return (await userDefRows(form, code, { params })) as Row[] | undefined
  }
  const dataSet = form.ajaxinfo[code]
  if (kind !== 'ajax' || !dataSet?.url) return []
  const params = { ...(dataSet.params as Row | undefined) }
  const [first] = Object.keys(params)
  if (first !== undefined) params[first] = parent
  dataSet.params = params
  const answer = await dataOf(form, dataSet, await askAddress(dataSet, params))
  return answer && ((answer.data ?? []) as Row[])
}
