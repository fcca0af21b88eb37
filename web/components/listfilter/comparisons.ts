import { userMacros } from '@common/condition/macros'
import {
  comparisons,
  findComparison,
  comparisonChoices as offeredComparisons,
} from '@common/condition/comparisons'

const national = (template: string) => template.replace("'", "N'")

/** What a filter compares with; "*" stands for the value. */
export const comparetext = comparisons.map(({ label, template }) => ({
  code: label,
  value: national(template),
}))

export const contains = "like N'%*%'"
/** Of rows that the user adds, and of the one that is left after clearing: stored conditions hold them too. */
export const containsPlain = "like '%*%'"
export const equalsPlain = "='*'"

/** As a field offers them: one without its "N" is called like the one with it, an unknown one shows as it is. */
export const comparisonChoices = (chosen: string) => offeredComparisons(chosen, national)

export const isComparison = (template: string): boolean => findComparison(template) !== undefined

/** Values that a solution's fields may begin with. */
export const defaultValues = userMacros.filter(({ code }) => !['@@corpid', '@@depid'].includes(code))
