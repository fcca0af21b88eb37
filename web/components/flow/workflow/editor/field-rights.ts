/*
 * Joins the fields of a model with the rights that a node stores for them, and opens the editor in
 * which these are changed. What is kept holds only fields with some right, so `withRights` lays
 * the stored ones over the full list and `hasRight` thins it out again on keeping. From each
 * field's `Following` come the titles of the fields that change with it, and the nodes whose
 * approvers may set off changes that can't be named.
 */
import { without } from '@common/control-options'
import { isOn } from '@common/design'
import { bodyOf, type ApprovalFlow, type FieldRight } from '@common/flow/approval'
import { fieldPath, isAnyField } from '@common/following-fields'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import { lazyView } from '@/lib/lazy-view'
import { getLang } from '@/lib/translation'
import type { Panel } from '@/components/designer/panel/panel'
import type { Target } from '@/components/designer/panel/rows'

const RightsEditor = lazyView(() => import('./RightsEditor.vue'))

export interface RightsDraft {
  stored: readonly FieldRight[]
  /** All fields with their rights, once they are known. */
  list?: FieldRight[]
}

const rights = ['Editable', 'Notnull', 'Hidden'] as const

/** Head and bodies share names of fields. */
const isSame = (one: FieldRight, other: FieldRight) =>
  one.FieldName === other.FieldName && bodyOf(one) === bodyOf(other)

/**
 * The result follows `fields`: a stored right whose field is not in that list is dropped, and a
 * field without a stored entry sends undefined through `isOn`. Each of the three rights is thus
 * set on every field.
 */
export const withRights = (fields: readonly FieldRight[], stored: readonly FieldRight[]): FieldRight[] =>
  fields.map((field) => {
    const given = stored.find((other) => isSame(field, other))
    return { ...field, ...Object.fromEntries(rights.map((right) => [right, isOn(given?.[right])])) }
  })

export const hasRight = (field: FieldRight): boolean => rights.some((right) => field[right])

/** The titles of the fields that forms change with one: those of its table, then others, which say where they are. */
export function followersOf(field: FieldRight, fields: readonly FieldRight[]): string {
  const followers = fields.filter((other) =>
    field.Following?.includes(fieldPath(bodyOf(other), other.FieldName)),
  )
  const isNear = (other: FieldRight) => bodyOf(other) === bodyOf(field)
  const titleOf = ({ FieldTitle, FieldName }: FieldRight) => FieldTitle || FieldName
  return [
    ...followers.filter(isNear).map(titleOf),
    ...followers
      .filter((other) => !isNear(other))
      .map((other) => `${titleOf(other)}（${other.Tabtext || '表头'}）`),
    ...(changesOthers(field) ? [getLang('脚本写入的其他字段')] : []),
  ].join('、')
}

/** Whether forms write fields with it whose names show only when their scripts run. */
const changesOthers = ({ Following = [] }: FieldRight) => Following.some(isAnyField)

/** The nodes whose approvers change more than anybody can tell before. */
export const nodesChangingOthers = (flow: ApprovalFlow, fields: readonly FieldRight[]): string[] =>
  flow.nodeList
    .filter(({ meta }) =>
      meta.data?.editinfo?.some(
        (right) =>
          isOn(right.Editable) && fields.some((field) => isSame(field, right) && changesOthers(field)),
      ),
    )
    .map(({ meta }) => meta.desc || (meta.name ?? ''))

export function openRights(meta: Target, panel: Panel): void {
  const data = meta.data as { editinfo?: FieldRight[] }
  const draft: RightsDraft & Target = { stored: data.editinfo ?? [] }
  panel.openEntry({
    title: '修改设定',
    width: 'max(50%, 640px)',
    component: RightsEditor,
    entry: draft,
    isCopy: true,
    // `keep` casts `entry.list` to an array and counts on this refusal while the list is still
    // undefined.
    fault(entry) {
      const list = entry.list as FieldRight[] | undefined
      if (!list) return '字段列表还没有加载'
      const lost = list.find(({ Notnull, Absent }) => Notnull && Absent)
      return lost && asText(say`窗体上没有字段“${lost.FieldTitle ?? lost.FieldName}”，不能设为必填项`)
    },
    // Fields without any right are left out, so taking away a field's last right removes its
    // entry. `Following` and `Absent` are taken off the others and don't get into the stored
    // `editinfo`.
    keep(entry) {
      const given = (entry.list as FieldRight[]).filter(hasRight)
      panel.edit(
        meta,
        'data.editinfo',
        given.map((field) => without(field, 'Following', 'Absent')),
      )
    },
  })
}
