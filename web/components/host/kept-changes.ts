import { mentions } from '@common/data-set-names'
import type { ControlDescriptor, FormDesign } from '@common/design'
import { listName } from '@common/source-names'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'

/** The events whose scripts learn of a change, or may look for it. */
const events: Partial<Record<string, readonly string[]>> = {
  table: [
    ...['valuechanged', 'batcheditevent', 'batcheditevent1', 'clickevent', 'tbbtnclick', 'custombtnclick'],
    ...['beforeaddrow', 'afteraddrow', 'beforedelrow', 'afterdelrow'],
  ],
  tree: ['drangend'],
}

/** What scripts do with a list that leaves its rows alone. */
const harmless = new RegExp(
  [
    String.raw`\b(?:followRecords|doExportList|loadListData|loadUserDefData|showPrintModal)\([^)]*\)`,
    String.raw`\bthis\.rowdblclick\([^)]*\)`,
    String.raw`\bfindControl\([^)]*\)\??\.cols\b`,
    String.raw`\btbrefs(?:\.\w+|\[[^\]]*\])\.setFieldVisible\(`,
  ].join('|'),
  'g',
)

/** Whether a script seems to bring or change the rows of a name; `others` are left out. */
export function areRowsUsed(settings: unknown, name: string, others: readonly unknown[] = []): boolean {
  if (typeof settings === 'string') return mentions(settings.replace(harmless, ''), name)
  if (typeof settings !== 'object' || settings === null || others.includes(settings)) return false
  return Object.entries(settings).some(
    // On a running page controls also hold what the server was asked for last.
    ([key, value]) => key !== 'narrowing' && areRowsUsed(value, name, others),
  )
}

export const hears = (control: ControlDescriptor, event: string): boolean =>
  textOf(control[event]).replace(harmless, '').trim() !== ''

/**
 * Whether a script seems to store what people change in rows that belong to no record: it hears of the change, or names the
 * control or its data set.
 */
export function mayKeepChanges(control: ControlDescriptor, design: FormDesign): boolean {
  const { type = '', name, datasource } = control
  if (events[type]?.some((event) => hears(control, event))) return true
  return [name, listName(textOf(datasource))].some((code) => code && areRowsUsed(design, code))
}

/** For the user who has just made such a change. */
export const tellUnkept = (): void => toast.warning('没有脚本保存此处的改动，重新打开后会恢复原样', 5000)
