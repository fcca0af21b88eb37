import { isQuery } from '../company/data-sets'
import { Refused } from '../core/operation'
import type { Choice } from '../rights/design-uses'
import type { FieldInput } from '../rights/field-inputs'
import { mayOpen, type Caller } from '../rights/forms'
import { storedQuery } from './data-sources'
import { runDesignerSql } from './designer-sql'

/** Where a form fills its choices by a query of its designer. */
export async function queriedChoices(caller: Caller, inputs: readonly FieldInput[]): Promise<Choice[]> {
  for (const { form, choiceRows } of inputs) {
    const set = form.definitions.find((each) => each.cdscode === choiceRows?.dataSet && isQuery(each))
    if (!set || !choiceRows) continue
    const rows = await runDesignerSql(caller, storedQuery(set))
    return rows.map((row) => {
      const code = String(row[choiceRows.code] ?? '')
      return { code, name: String(row[choiceRows.name] ?? code) }
    })
  }
  return []
}

/** What forms offer for a field, written there or queried. Whoever may not ask has the codes, as on the form itself. */
export async function offeredChoices(caller: Caller, inputs: readonly FieldInput[]): Promise<Choice[]> {
  const written = inputs.find(({ choices }) => choices?.length)?.choices
  if (written) return written
  try {
    return await queriedChoices(
      caller,
      inputs.filter(({ form }) => mayOpen(form, caller)),
    )
  } catch (error) {
    if (error instanceof Refused) return []
    throw error
  }
}
