/*
 * Adapts the portal's step control for parts by putting the step's script before the click. If the
 * script gives no answer or a truthy one, the usual `stepNodeClick` takes over and stores the
 * position; a falsy answer or an error ends the click there.
 */
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import { methodOf, textOf } from '../../item/item'
import { tellClickFault } from '../../item/scripts'
import { withMembers } from '../../variant'
import { stepEvents } from './events'
import type { StepMembers } from './members'
import { portalStep } from './portal'

/** In a part the script of a step may refuse it. */
export const partStep = withMembers(
  {
    ...portalStep,
    events: stepEvents,
    created({ config: { name, field }, bdev }) {
      // Nothing could be stored in the record without a field, hence the message.
      if (field || bdev) return
      const text = say`步骤条[${textOf(name)}]未设置绑定字段`
      console.error(String(text))
      toast.note(text)
    },
  },
  (item, usual) => {
    const { stepNodeClick } = usual as StepMembers
    return {
      async stepNodeClick(position: number) {
        try {
          const answer = await methodOf(item, `btn_${item.config.key ?? ''}_click`)?.(position)
          if (answer === undefined || answer === null || answer) await stepNodeClick(position)
        } catch (error) {
          tellClickFault(error)
        }
      },
    }
  },
)
