/*
 * Declares what the page designer needs to offer radio groups, single boxes, box groups and
 * switches: starting values, variants for pages, preview, rows of settings and events. The rows
 * are plain data kept in constants that several controls share, so a change to one constant shows
 * in more than one panel. Conditions read the control being edited, and split the default in two:
 * one row for a field of a record, another for a filter by yes or no. Typing a name for one end of
 * a box or switch also edits the settings that depend on it.
 */
import { isBlank } from '@common/blank'
import { controlOptions, without } from '@common/control-options'
import { firstChoice, type ControlDescriptor } from '@common/design'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { all, blank, filled, off, on, valueAt } from '@/components/designer/panel/conditions'
import type { Panel } from '@/components/designer/panel/panel'
import {
  buttons,
  buttonsOf,
  onOff,
  text,
  type Choice,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { isUnchosen, unticked } from '@/components/host/record/defaults'
import { formChoices, isRemote, pageChoices, remote } from '../../design/choice-rows'
import { defaultValue } from '../../design/default-values'
import { inputRows, noBox, pageRows, statesWith } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

/**
 * Both groups use this row and the next. On forms the two stand together in the content, while on
 * pages `inline` moves to the states.
 */
const asButtons: PanelRow = { label: '项目显示为按钮', path: 'options.asbutton', editor: onOff() }
const inline: PanelRow = { label: '子项行内显示', path: 'options.inline', editor: onOff() }
/**
 * Padding and the badge field make sense just where both hold: the choices are rows of a source,
 * and they are drawn as buttons.
 */
const areButtonsOfRows = all(isRemote, on('options.asbutton'))
/** Of buttons that stand for rows. Only one of them can be chosen. */
const rowButtons: readonly PanelRow[] = [
  { label: '标记字段', path: 'options.badgefield', placeholder: '右上角标识', when: areButtonsOfRows },
  {
    label: '标记显示类型',
    path: 'options.badgetype',
    editor: buttons('primary', 'success', 'warning', 'danger', 'info'),
    when: all(isRemote, filled('options.badgefield')),
  },
  {
    label: '元素内边距(margin)',
    path: 'innermargin',
    placeholder: '2px 5px 2px 5px',
    when: areButtonsOfRows,
  },
]

/**
 * The parameter hides the imported `remote`, so that radiogroup can hand in its narrower row. The
 * result is spread beside `form`, so it has to be keyed by kind of page.
 */
const groupOnPages = (remote: PanelRow) =>
  pageRows({
    defaultValue: [],
    content: [asButtons, remote, ...pageChoices],
    entry: [],
    states: statesWith(inline),
  })

/**
 * Serves twice, as the form's defaults and as the base that `pageInput` gets for the variants.
 */
const radioDefaults = {
  title: '单选组',
  icon: 'icon iconfont qelu-common-xingzhuang-tuoyuanxing',
  field: '',
  options: controlOptions.radiogroup,
}

/**
 * `when` stands after the spread, so it replaces any condition that the shared row brings. Being a
 * copy, it leaves the row of checkboxgroup as it was.
 */
const radioRemote = { ...remote, when: off('options.browdata') }

/**
 * The row buttons are passed here alone; checkboxgroup calls `formChoices` without them.
 */
export const radiogroup = defineDesign({
  type: 'radiogroup',
  defaults: radioDefaults,
  variants: pageInput(radioDefaults, controlOptions.radiogroup),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      content: [asButtons, inline, radioRemote, ...formChoices(...rowButtons)],
      entry: [],
    }),
    ...groupOnPages(radioRemote),
  },
  events: { form: [labelClickEvent] },
})

/** Both ends of a switch are named or none is, and its default is one of them. */
const nameBothEnds =
  (changed: string) =>
  (target: Target, panel: Panel): void => {
    // A filled end empties the default, which may name an end that is gone. A cleared end clears
    // the other too and puts the default back to `false`. With ends 'Y' and 'N' and default 'Y',
    // clearing 'Y' leaves '', '' and `false`.
    if (!isBlank(valueAt(target, changed))) return panel.edit(target, 'options.defaultValue', '')
    panel.edit(target, 'options.trueval', '')
    panel.edit(target, 'options.falseval', '')
    panel.edit(target, 'options.defaultValue', false)
  }

/** What a filter by yes or no begins with: neither, until its designer says so. */
const filterDefault: PanelRow = {
  ...defaultValue(
    buttonsOf((target) => {
      // One button has to match what is stored. While nothing is chosen, the first takes the
      // stored value itself, whatever form of "none" that is, and yes offers '1'. Once a value is
      // chosen, the first offers '', and yes keeps any stored value but `unticked`: a stored 'Y'
      // stays 'Y' rather than turning into '1'.
      const { options } = target as ControlDescriptor
      const stored = options?.defaultValue
      const isNone = isUnchosen(target)
      return [
        [isNone ? stored : '', '全部'],
        [isNone || stored === unticked ? '1' : stored, '是'],
        [unticked, '否'],
      ]
    }),
  ),
  when: on('isfilter'),
}
/**
 * Counterpart of the condition on `filterDefault`, which keeps the two kinds of default from
 * showing together.
 */
const ofRecord = off('isfilter')

/**
 * Shared by checkbox and switch. Without a named ticked value the default is edited as on or off;
 * with one it is typed as text, because it must then equal one of the named ends.
 */
const checksInForms = inputRows('form', {
  ...noBox,
  defaultValue: [
    {
      label: '选中值',
      path: 'options.trueval',
      placeholder: '默认true',
      afterTyping: nameBothEnds('options.trueval'),
    },
    {
      label: '未选中值',
      path: 'options.falseval',
      placeholder: '默认false',
      afterTyping: nameBothEnds('options.falseval'),
    },
    { ...defaultValue(onOff()), when: all(ofRecord, blank('options.trueval')) },
    { ...defaultValue(text()), when: all(ofRecord, filled('options.trueval')) },
    filterDefault,
  ],
})

/** The choices of a box to tick, by its own list of them. */
function ownChoices(target: Target): Choice[] {
  // Anything but an array gives no buttons. Values keep their type while labels become text: `{
  // value: 1, label: 5 }` turns into `[1, '5']`.
  const listed = valueAt(target, 'options.options')
  return Array.isArray(listed) ? (listed as Target[]).map(({ value, label }) => [value, String(label)]) : []
}

/**
 * Its buttons come from the control's own list, hence the demand that `options.bremote` is off.
 */
const tickedDefault = {
  ...defaultValue(buttonsOf(ownChoices, { isMany: true })),
  when: all(ofRecord, off('options.bremote')),
}

const checkDefaults = {
  title: '选择框',
  icon: 'icon iconfont qelu-common-kongjianyixuan',
  field: '',
  options: controlOptions.checkbox,
}

/**
 * One box on a form, but a list of boxes on pages: the variants start from the options of
 * checkboxgroup, with a list holding the first choice as default. That is why the rows for pages
 * let several be ticked.
 */
export const checkbox = defineDesign({
  type: 'checkbox',
  defaults: checkDefaults,
  variants: pageInput(checkDefaults, { ...controlOptions.checkboxgroup, defaultValue: [firstChoice] }),
  preview: { labelled: true, still: true },
  rows: {
    form: checksInForms,
    ...pageRows({ ...noBox, defaultValue: [tickedDefault, filterDefault] }),
  },
  events: { form: [labelClickEvent] },
})

const checksDefaults = {
  title: '多选组',
  icon: 'icon iconfont qelu-common-kongjianyixuan',
  field: '',
  options: controlOptions.checkboxgroup,
}

export const checkboxgroup = defineDesign({
  type: 'checkboxgroup',
  defaults: checksDefaults,
  variants: pageInput(checksDefaults, { ...controlOptions.checkboxgroup, defaultValue: [firstChoice] }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      defaultValue: [],
      content: [asButtons, inline, remote, ...formChoices()],
      entry: [],
    }),
    ...groupOnPages(remote),
  },
  events: { form: [labelClickEvent] },
})

const switchDefaults = {
  title: '开关',
  icon: 'icon iconfont qelu-common-gongyezujian-kaiguan',
  field: '',
  options: controlOptions.switch,
}

/**
 * Pages get neither `trueval` nor `falseval`, so their default is plainly on or off and needs no
 * text row as forms do.
 */
export const switchControl = defineDesign({
  type: 'switch',
  defaults: switchDefaults,
  variants: pageInput(switchDefaults, {
    ...without(controlOptions.switch, 'trueval', 'falseval'),
    defaultValue: false,
  }),
  preview: { labelled: true },
  rows: {
    form: checksInForms,
    ...pageRows({
      ...noBox,
      defaultValue: [{ ...defaultValue(onOff()), when: ofRecord }, filterDefault],
    }),
  },
  events: { form: [labelClickEvent] },
})

/** Stored pages may have single radio buttons, which nothing offers or draws. Their settings can be read. */
export const radio = defineDesign({
  type: 'radio',
  defaults: { type: 'radio' },
  preview: { labelled: true },
  rows: { portal: inputRows('portal', { ...noBox, defaultValue: [] }) },
})
