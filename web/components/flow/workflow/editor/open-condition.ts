/*
 * Opens the editor for one condition of a node: the search for people has an editor of its own,
 * and every other place shares `ConditionEditor`. The entry is a draft from `draftOf`, which
 * `faultOf` checks and `keepDraft` writes back to the same owner and place.
 */
import { personCondition, type ConditionPlace } from '@common/flow/condition-places'
import { lazyView } from '@/lib/lazy-view'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'
import { draftOf, faultOf, keepDraft, type ConditionDraft } from './condition'

const ConditionEditor = lazyView(() => import('./ConditionEditor.vue'))
const PersonConditionEditor = lazyView(() => import('./PersonConditionEditor.vue'))

export function openCondition(panel: Panel, owner: Target, place: ConditionPlace): void {
  const isAboutPeople = place === personCondition
  const draft = draftOf(owner, place)
  panel.openEntry({
    title: isAboutPeople ? '人员查找条件' : '条件设定',
    width: 'max(50%, 800px)',
    component: isAboutPeople ? PersonConditionEditor : ConditionEditor,
    entry: draft as ConditionDraft & Target,
    isCopy: true,
    fault: (entry) => faultOf(entry as typeof draft & Target),
    keep: (entry) => keepDraft(owner, place, entry as typeof draft & Target),
  })
}
