import type { ListedField } from '@common/flow/map'
import { latest } from '@common/latest'
import type { Choice } from '@/components/designer/panel/rows'
import { knownOf } from '@/lib/identity'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'

/** What names a model and keeps its fields: a node, or a rule that looks records up. */
export interface FieldKeeper {
  voucherno?: string
  fields?: ListedField[]
}

const newestFor = knownOf(() => latest())

/** Loads the fields of the keeper's model. When that fails, the list stays. */
export async function loadFields(keeper: FieldKeeper): Promise<boolean> {
  try {
    const found = await newestFor(keeper)(listedFields(keeper.voucherno ?? ''))
    if (found) keeper.fields = found
    return found !== undefined
  } catch (error) {
    tellFailure(error)
    return false
  }
}

/** Another model begins without the fields of the last one. */
export function takeModel(keeper: FieldKeeper, code: string): Promise<boolean> {
  if (keeper.voucherno !== code) keeper.fields = []
  keeper.voucherno = code
  return loadFields(keeper)
}

export const listedFields = async (voucherno: string): Promise<ListedField[]> =>
  accepted(await callOperation('sysrun_getvofields1', { voucherno }))

export const fieldTitle = ({ cdescription, cfieldname }: ListedField): string =>
  `${cdescription}(${cfieldname})`

const wholeTitle = (field: ListedField) => `${field.ctabtext}-${fieldTitle(field)}`

export const fieldChoices = (fields: readonly ListedField[] | undefined, title = wholeTitle): Choice[] =>
  (fields ?? []).map((field) => [field.cfieldname, title(field)])
