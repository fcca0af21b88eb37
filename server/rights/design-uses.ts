import { isBlank } from '../../common/blank'
import { childLists, isOn, type ControlDescriptor, type GridColumn } from '../../common/design'

/** What others want to know of a design: worked out once for each save, since designs are long. */
export interface DesignUses {
  /** Inputs that somebody has to fill: they begin empty. */
  requiredInputs: FieldPlace[]
  /** Grid columns that have to be filled. */
  requiredColumns: FieldPlace[]
  /** Grid columns that hold files. */
  fileColumns: GridColumn[]
  /** Office documents that the form edits. */
  documents: { docpath: string; filename: string }[]
}

interface FieldPlace {
  datasource: string
  field: string
}

export function usesOf(list: unknown): DesignUses {
  const controls = [...walk(list)]
  const columns = controls.flatMap(({ datasource = '', cols }) =>
    listOf<GridColumn>(cols).map((column) => ({ datasource, column })),
  )
  return {
    requiredInputs: controls.flatMap(({ datasource = '', field, options }) =>
      field && isOn(options?.required) && isBlank(options?.defaultValue) ? [{ datasource, field }] : [],
    ),
    requiredColumns: columns.flatMap(({ datasource, column: { field, coltype, allownull } }) =>
      datasource && field && !coltype && allownull !== true ? [{ datasource, field }] : [],
    ),
    fileColumns: controls
      .filter(({ type }) => type === 'table')
      .flatMap(({ cols }) => listOf<GridColumn>(cols))
      .filter(({ edittype }) => edittype === 'image'),
    documents: controls
      .filter(({ type, savemode, readonly }) => type === 'office' && savemode !== 'blob' && !isOn(readonly))
      .map(({ docpath, filename }) => ({
        docpath: String(docpath ?? ''),
        filename: String(filename ?? ''),
      })),
  }
}

/** Every control. What other clients or hands have stored may hold anything. */
function* walk(list: unknown): Generator<ControlDescriptor> {
  for (const control of listOf<ControlDescriptor>(list)) {
    yield control
    for (const children of childLists(control)) yield* walk(children)
  }
}

const listOf = <Item extends object>(value: unknown): Item[] =>
  Array.isArray(value) ? value.filter((item): item is Item => typeof item === 'object' && item !== null) : []
