import { isNamedIn } from '@common/data-set-names'
import { childLists, isOn, rowControls, walkControls, type ControlDescriptor } from '@common/design'
import type { DataSetDefinition } from '@common/wire/data-set'
import { confirmRisk } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { DataSource } from '../core/data-source'
import type { Designer } from '../core/designer'
import { controlsIn, isGrid, titleOf } from '../core/tree'
import { fieldNames, textAbout } from '../core/unstored-fields'

/** What a design has its data from, and who shows it. */
export type Uses = Pick<Designer, 'controls' | 'DataSource' | 'followDataSet'>

/** The data sets that a control names, itself or in the columns of a grid. */
function sourcesOf(control: ControlDescriptor): unknown[] {
  const { datasource, resdatasource, options, cols = [] } = control
  const columns = isGrid(control) ? cols : []
  const editors = columns.map((column) => column.options?.options as ControlDescriptor | undefined)
  return [datasource, resdatasource, options?.datasource, ...editors.map((editor) => editor?.datasource)]
}

const lower = (name: unknown) => String(name ?? '').toLowerCase()

/** The controls that a data set serves. */
function usersOf(sources: readonly DataSource[], list: readonly ControlDescriptor[]): ControlDescriptor[] {
  const inRows = rowControls(walkControls(list))
  const isField = (type: DataSource['type']) => type === 'vohead' || type === 'filter'
  const fieldsOf = (wanted: DataSource['type']) =>
    new Set(fieldNames(sources.filter(({ type }) => type === wanted)))
  const [head, filters] = [fieldsOf('vohead'), fieldsOf('filter')]
  const names = new Set(
    sources.filter(({ type }) => !isField(type)).map(({ sourcecode }) => lower(sourcecode)),
  )
  return [...controlsIn(list)].filter((control) => {
    const { field, isfilter } = control
    const isBound = isOn(isfilter) ? filters.has(field) : head.has(field) && !inRows.has(control)
    return (field && isBound) || sourcesOf(control).some((source) => source && names.has(lower(source)))
  })
}

/** What the designer reads before a data set goes. */
export function removalQuestion(code: string, { controls, DataSource }: Uses): string {
  const sources = DataSource.filter(({ dscode }) => dscode === code)
  const question = textAbout(
    '以下控件正在使用该数据集：{0}。删除立即生效，不能撤销，确定要删除吗？',
    usersOf(sources, controls.list),
  )
  return question || '确定要删除当前数据源吗？'
}

/** Nobody can find them all. */
const outsideAdvice = '菜单、链接、部件或其他窗体如使用原名称，也需要修改，否则页面会显示其他数据或没有数据。'

/**
 * Settings follow when a data set or a parameter is renamed. Scripts and queries don't: their designer reads which ones
 * seem to use the former name, and decides.
 */
export async function mayRename(
  name: string,
  { controls }: Pick<Uses, 'controls'>,
  definitions: readonly DataSetDefinition[],
): Promise<boolean> {
  const places = [
    ...(isNamedIn(controls.form, name) ? [getLang('窗体')] : []),
    ...[...controlsIn(controls.list)]
      .filter((control) => isNamedIn(control, name, isGrid(control) ? [] : childLists(control)))
      .map(titleOf),
    ...definitions
      .filter(({ cparams, cscript, csql }) => isNamedIn([cparams, cscript, csql], name))
      .map(({ cdscode }) => cdscode),
  ]
  const risks = [
    textAbout('以下位置的脚本或查询似乎仍使用原名称，需要自行修改：{0}。', places),
    getLang(outsideAdvice),
    getLang('确定要改名吗？'),
  ]
  return confirmRisk(risks.filter(Boolean).join('\n'), '重命名')
}
