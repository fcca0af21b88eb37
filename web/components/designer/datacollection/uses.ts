import { isNamedIn } from '@common/data-set-names'
import { childLists, isOn, rowControls, walkControls, type ControlDescriptor } from '@common/design'
import { shortened } from '@common/shortened'
import type { DataSetDefinition } from '@common/wire/data-set'
import { confirmRisk } from '@/lib/messages'
import { getLang, listed } from '@/lib/translation'
import type { DataSource } from '../core/data-source'
import type { Designer } from '../core/designer'
import { controlsIn, isGrid, titleOf } from '../core/tree'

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
    new Set(
      sources
        .filter(({ type }) => type === wanted)
        .flatMap(({ cols }) =>
          cols.flatMap(({ field, Items = [] }) => [field, ...Items.map((item) => item.field)]),
        ),
    )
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

/** A few by their titles, and how many more. Or "". */
function namesText(names: readonly string[]): string {
  const first = names.slice(0, 3).map((name) => shortened(name, 20))
  const more = names.length - first.length
  return listed(first) + (more ? ` … (+${more})` : '')
}

/** Whoever uses a data set, as its designer reads it. */
export function usersText(code: string, { controls, DataSource }: Uses): string {
  const users = usersOf(
    DataSource.filter(({ dscode }) => dscode === code),
    controls.list,
  )
  return namesText(users.map(titleOf))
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
  const found = getLang('以下位置的脚本或查询似乎仍使用原名称，需要自行修改：{0}。')
  const risks = [
    ...(places.length ? [found.replace('{0}', () => namesText(places))] : []),
    getLang(outsideAdvice),
    getLang('确定要改名吗？'),
  ]
  return confirmRisk(risks.join('\n'), '重命名')
}
