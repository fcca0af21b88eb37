/*
 * Describes the drawer's rows for a notice: its title and text, and who receives it. `pertype`
 * decides which of three editors is shown: the people, the positions or one condition for the
 * whole notice. The add buttons only make a picker visible through the page.
 */
import { isBlank } from '@common/blank'
import { is } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  heading,
  list,
  type ListEditor,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { textOf } from '@/lib/format/text'
import type { ProcessPage } from '../process/page'

/** Who gets a condition of their own, each in one of the designers. */
export type Conditioned = 'person' | 'position'

/**
 * Used twice: for the `cond` of a single recipient, in a panel of its own, and for that of the
 * notice itself.
 */
const conditionRow: PanelRow = { path: 'cond', editor: area(3), placeholder: '请输入内容' }

const condition: ListEditor['link'] = {
  after: 1,
  text: () => '设定条件',
  // Marks recipients whose condition is still blank.
  look: ({ cond }) => (isBlank(cond) ? 'unset' : ''),
  open: (entry, _index, panel) =>
    panel.openEntry({ title: '设定条件', width: '420px', entry, rows: [conditionRow] }),
}

/** The names are no inputs: recipients are picked and removed. */
const chosen = (name: (entry: Target) => string, add: string, pick: () => void, isConditioned: boolean) =>
  list({
    fixed: true,
    inputs: [{ editor: { kind: 'info', text: name } }],
    ...(isConditioned ? { link: condition } : {}),
    add: { text: add, run: pick },
    confirm: '确定要删除吗',
  })

/**
 * Someone without a name is shown by code.
 */
const personName = ({ copername, copercode }: Target) => textOf(copername || copercode)
/**
 * Name `经理` with code `P1` reads `经理(P1)`.
 */
const positionName = ({ cposname, cposcode }: Target) => `${textOf(cposname)}(${textOf(cposcode)})`

/** The settings of a notice, in the drawer of both designers. */
export function noticeRows(conditioned: Conditioned, page: ProcessPage): PanelRow[] {
  // `conditioned` gives the link for a condition to just one of the two lists.
  return [
    { label: '消息标题', path: 'titletmp' },
    { label: '消息内容', path: 'msgtmp' },
    { label: '通知人', editor: heading() },
    { label: '通知人', path: 'pertype', editor: buttons(['1', '人员'], ['2', '职位'], ['3', '指定条件']) },
    {
      path: 'personlist',
      editor: chosen(personName, '添加人员', () => (page.personVisible = true), conditioned === 'person'),
      when: is('pertype', '1'),
    },
    {
      path: 'rolelist',
      editor: chosen(positionName, '添加职位', () => (page.roleVisible = true), conditioned === 'position'),
      when: is('pertype', '2'),
    },
    { ...conditionRow, when: is('pertype', '3') },
  ]
}
