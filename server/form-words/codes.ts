import { fieldPath } from '../../common/following-fields'
import { onceFor } from '../../common/read-once'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { columnFor, sectionsOf, type DataModel, type ModelField } from '../company/model'
import type { Db } from '../core/database'
import { allInputsOf, inputsOf, sourcesIn, type FieldInput } from './field-inputs'

/** What the codes in a field are called, and which of them can be chosen. */
export interface FieldCodes {
  /** What the forms that speak for the field have there. */
  inputs: readonly FieldInput[]
  /** For whoever reads: a name for each code that records may hold. */
  named: FieldChoice[]
  /** For whoever writes: the code of each name that somebody has for one. Older files and conditions know these. */
  meant: FieldChoice[]
  /** Those among them that no form uses any more, with what they are called there now. */
  former: FormerChoice[]
  /** What can be chosen today, or comes with a reference. */
  offered: FieldChoice[]
  /** Whether people choose there, though some forms may take words of their own, too. */
  isChosen: boolean
}

export interface FormerChoice extends FieldChoice {
  now: string[]
}

export type CodesOf = (field: Pick<ModelField, 'name' | 'type' | 'choices'>, body?: string) => FieldCodes

type Choices = readonly FieldChoice[]
type Names = Pick<FieldCodes, 'named' | 'meant'>

const unknown: Names = { named: [], meant: [] }

const isAmong = (choices: Choices) => (one: FieldChoice) =>
  choices.some(({ code, name }) => code === one.code && name === one.name)

/** The first of these who say anything of a code, or of a name, settle it. Where they differ, it stays open. */
export function settled(by: keyof FieldChoice, said: readonly Choices[]): FieldChoice[] {
  const found = new Map<string, FieldChoice | undefined>()
  for (const choices of said) {
    const own = new Map<string, FieldChoice | undefined>()
    for (const choice of choices) {
      const { code, name } = own.get(choice[by]) ?? {}
      const isAlone = !own.has(choice[by]) || (code === choice.code && name === choice.name)
      own.set(choice[by], isAlone ? choice : undefined)
    }
    for (const [key, choice] of own) if (!found.has(key)) found.set(key, choice)
  }
  return [...found.values()].filter((choice) => choice !== undefined)
}

const isLookedUp = (inputs: readonly FieldInput[]) => inputs.some(({ choiceRows }) => choiceRows)

/** What people choose counts before what they only read. */
function writtenIn(inputs: readonly FieldInput[] = []): FieldChoice[] {
  // Where one form looks names up, its codes may be others.
  if (isLookedUp(inputs)) return []
  const chosen = inputs.flatMap(({ choices = [] }) => choices)
  return chosen.length ? chosen : inputs.flatMap(({ names = [] }) => names)
}

/**
 * Whoever shows, takes or looks for a code of a model's records asks here, with the form in which that happens, if any. First
 * of all speaks this form, for what it doesn't show those in use, then the model. Records keep what was given up: other forms
 * know it. And they get what a reference brings: that has the names of the form that it comes from.
 */
export function codesOf(db: Db, model: DataModel, form?: string, originOf = originsIn(db, model)): CodesOf {
  const [asking, inUse, all] = [inputsOf(db, model, form), inputsOf(db, model), allInputsOf(db, model)]
  return ({ name, type, choices = [] }, body = '') => {
    const path = fieldPath(body, name)
    const inputs = asking.get(path) ?? inUse.get(path) ?? []
    const written = writtenIn(inputs)
    // What people write themselves may look like a code.
    const isText = inputs.length > 0 && !written.length
    const others = isText ? [] : [writtenIn(inUse.get(path)), writtenIn(all.get(path))]
    const isWritten = type !== 'list' && inputs.some(({ isOpen }) => isOpen)
    const isOwn = isText && !choices.length && (isWritten || isLookedUp(inputs))
    const origin = isOwn ? unknown : originOf(name, body)
    const said = [written, choices, ...others]
    const named = new Map(settled('code', [...said, origin.named]).map((choice) => [choice.code, choice]))
    const meant = settled('name', [...said, origin.meant])
    const former = meant.flatMap((choice) => {
      const now = written.filter(({ code }) => code === choice.code).map(({ name }) => name)
      // What is itself a code means that one.
      const isCode = written.some(({ code }) => code === choice.name)
      return now.length && !now.includes(choice.name) && !isCode ? { ...choice, now: [...new Set(now)] } : []
    })
    const isListed = inputs.length > 0 && inputs.every((input) => input.isListed)
    const taken = [written, isListed ? [] : choices, origin.named].flat()
    return {
      inputs,
      // An empty field has no name.
      named: [...named.values()].filter(({ code }) => code),
      // Whoever else calls a code of the asking form otherwise means something else by it.
      meant: form ? meant.filter((choice) => !isAmong(former)(choice)) : meant,
      former,
      offered: [...new Map(taken.map((one) => [one.code, named.get(one.code) ?? one])).values()],
      isChosen:
        choices.length > 0 ||
        (written.length > 0 && inputs.every((input) => input.isListed || input.takesOthers)),
    }
  }
}

/** What forms elsewhere call a value that a reference brings along. */
function originsIn(db: Db, { code }: DataModel): (field: string, body: string) => Names {
  const { models, refers } = companyOf(db)
  const model = models.get(code)
  const inputs = model && inputsOf(db, model)
  const sources = new Map(
    (model ? sectionsOf(model) : []).map(({ body, fields }) => [
      body,
      sourcesIn(fields, (field) => inputs?.get(fieldPath(body, field)) ?? []),
    ]),
  )
  const codesFrom = onceFor((lender: DataModel) => codesOf(db, lender, '', () => unknown))
  return (name, body) => {
    const { source } = sources.get(body)?.(name) ?? {}
    const rows = source && refers.get(source.refer.type.toLowerCase())
    const field = source && rows?.fields.get(columnFor(source, name) ?? '')
    if (!field) return unknown
    const { choices = [] } = field
    return rows?.model ? codesFrom(rows.model)(field) : { named: choices, meant: choices }
  }
}
