/*
 * Supplies a step control with its steps, the count of those done and the handling of a click.
 * Steps come from the item's rows when `bremote` is set and from the design's options otherwise.
 * The record holds the title of the step reached, and the count is worked out from that title. A
 * click runs the script first and writes the field only if the answer allows it.
 */
import type { Row } from '@/components/host'
import { markRow } from '../../item/change'
import { methodOf, optionsOf, textOf, type FormItem } from '../../item/item'
import { isLockedField } from '../../item/model'
import { tellClickFault } from '../../item/scripts'

interface Step {
  title: string
  description: string
  /** What scripts get: a row of the data set or an entry of the design. */
  source: Row
}

export interface StepMembers {
  readonly steps: Step[]
  /** How many steps are done. */
  readonly stepValue: number
  stepNodeClick(position: number): Promise<void>
}

export type StepItem = FormItem & StepMembers

export function stepMembers(item: FormItem): StepMembers {
  return {
    get steps() {
      const { bremote, titlefield, desfield, options } = optionsOf(item.config)
      const [title, description] = bremote ? [textOf(titlefield), textOf(desfield)] : ['title', 'description']
      const sources = bremote ? item.itemdata : Array.isArray(options) ? (options as Row[]) : []
      return sources.map((source) => ({
        title: textOf(source[title]),
        description: textOf(source[description]),
        source,
      }))
    },
    // An unknown title gives -1 + 1 = 0, so no step counts as done; of two equal titles the first
    // one counts.
    get stepValue() {
      const value = textOf(item.target[item.config.field ?? ''])
      return value ? this.steps.findIndex(({ title }) => title === value) + 1 : 0
    },
    async stepNodeClick(position) {
      const step = this.steps[position - 1]
      const { key = '', field } = item.config
      // Noted before the script is awaited, because the form may have moved to another record by
      // the time it answers.
      const { identity } = item.form.record
      try {
        const answer = await methodOf(item, `btn_${key}_click`)?.(position, step?.source)
        // Only undefined and null count as no answer; 0 and an empty string stop the click just as
        // false does.
        const goesOn = answer === undefined || answer === null || Boolean(answer)
        const hasLeft = item.form.record.identity !== identity
        if (!goesOn || hasLeft || !field || !step || isLockedField(item)) return
        item.target[field] = step.title
        markRow(item)
      } catch (error) {
        tellClickFault(error)
      }
    },
  }
}
