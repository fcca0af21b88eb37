import { faultIn } from '../../common/fault'
import { fieldPath } from '../../common/following-fields'
import { once } from '../../common/read-once'
import { say, typed, type Sentence, type Words } from '../../common/sentence'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { sectionsOf, tableOf, type DataModel, type ModelField } from '../company/model'
import { choicesOf } from '../company/value-words'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { codesOf, type CodesOf } from '../form-words/codes'
import { inputsOf } from '../form-words/field-inputs'
import { storedValue } from '../records/values'
import { speakingForms } from '../rights/forms'
import { formsOf, type Form } from '../rights/stored-forms'

/** By field, what lists call the codes in it. */
type Names = ReadonlyMap<string, ReadonlyMap<string, string>>

/** Where no form names them, lists know yes and no by themselves. */
function namedIn(codes: CodesOf, field: ModelField): readonly FieldChoice[] {
  const { named } = codes(field)
  return named.length ? named : (choicesOf(field) ?? [])
}

function namesInLists(db: Db, model: DataModel): Names {
  const codes = codesOf(db, model)
  return new Map(
    model.fields.map((field) => [
      field.name,
      new Map(namedIn(codes, field).map(({ code, name }) => [code, name])),
    ]),
  )
}

/** What pages with a list of these records call codes: the same as the forms that speak there, of many pages one alone. */
function codesInLists(db: Db, model: DataModel): CodesOf[] {
  const { lists } = companyOf(db)
  const pages = [...formsOf(db).values()].filter((page) =>
    page.lists.some((list) => lists.get(list)?.model === model),
  )
  const speakers = ({ id }: Form) => speakingForms(db, model.code, id).map((form) => form.id)
  const speaking = new Map(pages.map((page) => [speakers(page).join(), page.id]))
  return Array.from(speaking.values(), (id) => codesOf(db, model, id))
}

/**
 * For whoever changes a form: codes that had names in lists before, and have none or another's since. And choices that
 * new records keep by another code than the one that flows, rules and queries ask for, or can't keep.
 */
export function lostNames(db: Db, model: DataModel, form: string): () => Words[] {
  const before = namesInLists(db, model)
  return () => [...unkeptEntries(db, model, form), ...changedNames(db, model, before)]
}

function changedNames(db: Db, model: DataModel, before: Names): Sentence[] {
  const codes = codesOf(db, model)
  const inLists = once(() => codesInLists(db, model))
  return model.fields.flatMap((field): Sentence[] => {
    const { name, title } = field
    const { inputs, named } = codes(field)
    if (inputs.some(({ choiceRows }) => choiceRows)) return []
    const known = [...(before.get(name) ?? [])]
    const isNamed = (code: string) => named.some((one) => one.code === code)
    const isListed = (code: string) =>
      inLists().every((list) => list(field).named.some((one) => one.code === code))
    const lost = known.filter(([code]) => !isNamed(code) && !isListed(code))
    const recoded = named.flatMap((choice) => {
      const former = known.filter(([, old]) => old === choice.name)
      const isUsed = former.some(([code]) => isNamed(code)) || countWith(db, model, name, former)
      const isNew = !known.some(([code]) => code === choice.code) && !refusalOf(field, choice.code)
      return isUsed && isNew ? { ...choice, former } : []
    })
    const moved = named.flatMap((choice) =>
      known.flatMap(([code, old]) => {
        const isMoved =
          code === choice.code && old !== choice.name && known.some(([, name]) => name === choice.name)
        const count = isMoved ? countWith(db, model, name, [[code, old]]) : 0
        return count ? say`${old}→${choice.name}（${count}张）` : []
      }),
    )
    // Where one form alone has two names for a code, its designer reads that they are stored as the same.
    const namesOf = (code: string) => [
      ...new Set(
        inputs.flatMap((input) => input.choices?.find((choice) => choice.code === code)?.name ?? []),
      ),
    ]
    const unclear = lost.filter(([code]) => namesOf(code).length > 1)
    const shown = namedIn(codes, field)
    const former = lost.filter(
      ([code]) => !namesOf(code).length && !shown.some((choice) => choice.code === code),
    )
    const count = countWith(db, model, name, former)
    return [
      ...(moved.length ? [say`已有单据的“${title}”现在显示为另一个选项：${moved}`] : []),
      ...recoded.map(
        ({ code, name, former }) =>
          say`“${title}”的${name}现在保存为“${typed(code)}”，审批条件、业务规则和查询仍按原来的值判断：${former.map(([old]) => typed(old))}`,
      ),
      ...(unclear.length
        ? [
            say`“${title}”的选项在几张表单中名称不同，列表中只显示值：${unclear.map(
              ([code]) => say`${typed(code)}（${namesOf(code)}）`,
            )}`,
          ]
        : []),
      ...(count ? [say`${count}张单据的“${title}”仍是${former.map(([, old]) => old)}，列表中只显示值`] : []),
    ]
  })
}

const refusalOf = (field: ModelField, code: string) => faultIn(() => storedValue(field, code))

/**
 * What people enter into a form and no record keeps: yes/no fields hold 1 and 0, numbers and days no words, and days no time.
 */
function unkeptEntries(db: Db, model: DataModel, form: string): Words[] {
  const inputs = inputsOf(db, model, form)
  const faults = sectionsOf(model).flatMap(({ body, fields }) =>
    fields.flatMap((field) => {
      const open = (inputs.get(fieldPath(body, field.name)) ?? []).filter(({ isOpen }) => isOpen)
      const takesTimes = field.type === 'date' && open.some(({ dateKind }) => dateKind === 'datetime')
      return [
        ...open.flatMap(({ choices = [] }) => choices).flatMap(({ code }) => refusalOf(field, code) ?? []),
        ...(takesTimes ? [say`“${field.title}”只保存日期，不保存填写的时间`] : []),
      ]
    }),
  )
  return [...new Map(faults.map((fault) => [String(fault), fault])).values()]
}

/** Records that hold one of the codes, alone or among others. */
function countWith(
  db: Db,
  model: DataModel,
  field: string,
  codes: readonly (readonly [string, string])[],
): number {
  if (!codes.length) return 0
  const count = db.value<number>(
    `select count(*) from ${tableOf(model)}
     where exists (select 1 from json_each(?) where instr(',' || ${quoteName(field)} || ',', ',' || value || ','))`,
    JSON.stringify(codes.map(([code]) => code)),
  )
  return count ?? 0
}
