import { nextTick } from 'vue'
import { fieldOf } from '@common/fields/field'
import { holdsNumbers } from '@common/fields/source-types'
import { isMovedByMask } from '@/kit/keyboard-hold'
import { confirm } from '@/lib/messages'
import { readValue } from '@/lib/read-value'
import { tellFailure } from '@/lib/tell-failure'
import { tellLimited, tellMistyped, tellRounded, unreadAs } from '@/lib/typing'
import { isReferOption, referPairs, refuseTyped } from '@/components/host'
import { enterCard, goOnInCard, moveCursor } from '@/components/host/cursor'
import { inputsOnPage } from '@/components/host/on-page'
import { followInQueries } from '@/components/host/query-filters'
import { asNumber } from '@/components/host/record/field-values'
import { beginEntry } from '@/components/host/record/written'
import { methodOf, optionsOf, textOf, type FormItem, type ItemChange } from './item'
import { modelItem, rowSource } from './model'
import { tellClickFault } from './scripts'

const clickGuard = 300

export const changes: ItemChange & ThisType<FormItem> = {
  async valueChanged(value) {
    const { config, form, parentrow, formdata, target } = this
    const field = config.field ?? ''
    if (holdsNumbers(modelItem(this))) target[field] = asNumber(target[field])
    if (!parentrow) return form.valueChanged(field, value)
    if (!formdata) return
    // Scripts write rows too, and call this.
    markRow(this)
    const script = methodOf(form, `cardValueChanged_${parentrow}`)
    if (!script) return
    this.currentitem = formdata
    script(field, value, formdata)
  },

  write(value) {
    this.value = value
    markRow(this)
  },

  change(entered, corrected) {
    const kept = this.isOpen ? readEntered(this, entered, corrected) : undefined
    if (!kept) return
    const { value } = kept
    this.keepEntered()
    this.write(value)
    // An error goes as soon as it is mended; new ones wait until the user is done.
    if (this.fault) this.form.validateField?.(this.config.field ?? '')
    const followed = this.valueChanged(value).catch((error: unknown) => tellFailure(error))
    void followed.then(() => this.loadFiltered())
  },

  keepEntered() {
    beginEntry(this.target).wrote([this.config.field ?? ''])
  },

  async loadFiltered() {
    if (!this.filtering) return
    // The form's script may set other filters by this one.
    await nextTick()
    // A reference may fill the filters of several lists.
    const filled = referPairs('', optionsOf(this.config).retfield).map(({ target }) => target)
    for (const name of new Set([this.config.field ?? '', ...filled])) {
      // Lists of a screen are loaded by its scripts.
      if (!this.isScreen) this.form.followFilter(name)
      followInQueries(this.form, name)
    }
  },

  leave() {
    if (isMovedByMask()) return
    const { field = '', isfilter } = this.config
    if (!isfilter && !this.parentrow && !this.isReadOnly && this.form.rules?.[field])
      this.form.validateField?.(field)
  },

  enter({ target }) {
    if (isMovedByMask()) return
    const script = methodOf(this, `text_${this.config.key ?? ''}_enter`)
    void script?.()
    // So that it can be copied.
    const isInput = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
    if (isInput && target.readOnly) target.select()
  },

  keyEnter() {
    if (!this.filtering) return this.keyEnterEvent()
    // Scripts filter the lists of big screens, and the change has run them.
    if (this.isScreen) return
    // Lists wait for what a reference brings along: its change loads them then.
    if (!this.form.pending.isOpen([this.target])) this.autoListFilter(this.config.field ?? '')
  },

  keyEnterEvent() {
    const { form, part, parentrow, config } = this
    if (parentrow && goOnInCard(form, this)) return
    const lines = form.lineInputs.map(({ control }) => control)
    const inputs = inputsOnPage(form, (part ?? form).inputControls)
    const here = inputs.map(({ name }) => name).lastIndexOf(config.name)
    for (const input of inputs.slice(Math.max(here, 0) + 1)) {
      if (lines.includes(input)) {
        if (enterCard(form, input, this)) return
      } else if (fieldOf(input).isOpen) return moveCursor(form, input)
    }
    moveCursor(form)
  },

  autoListFilter(field) {
    this.form.autoListFilter(field)
  },

  labelClick() {
    void methodOf(this, `label_${this.config.key ?? ''}_click`)?.(this.config)
  },

  async btnclick(button) {
    const { form } = this
    const { key = '', name = '', clickwarn, warnmsg, filterpanel, clickevent, btnfun } = button
    // Open pop-ups close.
    document.body.click()
    // The form's first script may bring what this one calls.
    if (!form.hasStarted) await form.whenReady()
    if (clickwarn && !(await confirm(textOf(warnmsg)))) return
    if (this.btnstate[key] === '1') return console.info('按钮点击频率太高', button)
    this.btnstate[key] = '1'
    form.setButtonName?.(name)
    setTimeout(() => (this.btnstate[key] = '0'), clickGuard)
    try {
      const script = methodOf(this, `btn_${key}_click`)
      const answer = await script?.(this.parentrow ? this.formdata : undefined)
      if (isStop(answer)) return
      if (!textOf(clickevent).trim()) await form.runButtonFunction?.(btnfun)
      if (filterpanel)
        form.drawvisibles[`v_${textOf(filterpanel)}`] = !form.drawvisibles[`v_${textOf(filterpanel)}`]
    } catch (error) {
      tellClickFault(error)
    }
  },
}

/** What a field keeps of an entered value; nothing when it takes none of it. The user is told what it has changed. */
export function readEntered(
  item: FormItem,
  entered: unknown,
  corrected?: string,
): { value: unknown } | undefined {
  const { valueForm } = item
  // A picked row brings its own.
  if (!valueForm || isReferOption(entered)) return { value: entered }
  const { value, fault } = readValue(entered, valueForm, corrected)
  if (fault === 'unread') return refuse(item, textOf(entered), unreadAs(valueForm))
  if (fault === 'limited') tellLimited(textOf(entered), textOf(value))
  if (fault === 'rounded') tellRounded(textOf(entered), textOf(value))
  return { value: value ?? undefined }
}

/** The field doesn't take what was typed. The record isn't saved without it by the click that has led out of the field. */
export function refuse(item: FormItem, ...mistyped: Parameters<typeof tellMistyped>): undefined {
  const isOfRecord = !item.bdev && !item.filtering && item.isOpen && item.isShown
  if (isOfRecord) refuseTyped(item.form.pending, ...mistyped)
  else tellMistyped(...mistyped)
}

/** Rows of the record that lack the mark are not sent with it. */
export function markRow(item: FormItem): void {
  if (item.formdata && rowSource(item)?.type === 'datamodel') item.formdata.sys_zolvaflag = '1'
}

/** Scripts stop the usual action with false, 0, "0" or "". */
function isStop(answer: unknown): boolean {
  return answer === false || answer === 0 || answer === '0' || answer === ''
}
