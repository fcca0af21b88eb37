import { isBlank } from '@common/blank'
import { childLists, isOn, type ControlDescriptor } from '@common/design'
import { callOperation } from '@/lib/request/operation'
import { getLang } from '@/lib/translation'
import { orAlert } from './busy-or-alert'
import { findError, isUnfilledOrZero, ruleOf, type Rule } from './field-rules'
import type { HostFeature } from './host'

/** Which head fields must be filled and how, and which are shown or locked. */
export interface Rules {
  rules: Record<string, Rule[]>
  /** What is wrong with a field, as its control shows it. */
  fieldErrors: Record<string, string>
  /** What was found wrong while the whole form was checked. */
  formError: string[]
  /** Fields that the user hides. */
  headHiddenItems: Record<string, boolean>
  headFieldVisible: boolean
  setRules(clear?: boolean): void
  changeRule(fields: string[]): void
  checkValidate(): boolean
  clearValidate(): void
  resetvalidate(formRef: string): void
  validateField(field: string | string[]): void
  /** Told by a control whether it draws anything: nobody can fill a field that isn't there, so it isn't checked. */
  markDrawn(control: ControlDescriptor, drawn: boolean): void
  numValidate(rule: unknown, value: unknown, callback: (error?: Error) => void): void
  inputCheck(): Promise<void>
  setHeadVisible(fields: string[], visible: boolean): void
  setHeadReadonly(fields: string[], readonly: boolean): void
  setCustomHidden(): void
  setHeadFieldVisible(): void
  saveHeadHiddenItems(): Promise<void>
}

export const rules: HostFeature<Rules> = (host) => {
  /** Filter inputs hold no value of the record; lists check them when they load. */
  const headInputs = () => host.inputControls.filter(({ isfilter }) => !isOn(isfilter))

  const undrawn = new Set<string>()

  const note = (finding: string) => {
    if (!host.formError.includes(finding)) host.formError.push(finding)
  }

  function check(field: string): boolean {
    const error = undrawn.has(field) ? '' : findError(host.rules[field], host.data[field])
    if (error) host.fieldErrors[field] = error
    else delete host.fieldErrors[field]
    return !error
  }

  function setOption(name: string, value: boolean, concerns: (control: ControlDescriptor) => boolean) {
    for (const control of host.inputControls) {
      if (concerns(control)) (control.options ??= {})[name] = value
    }
  }

  return {
    rules: {},
    fieldErrors: {},
    formError: [],
    headHiddenItems: {},
    headFieldVisible: false,

    setRules(clear) {
      const made: Record<string, Rule[]> = {}
      const asked = (host.isapproving && host.approvehead?.require) || []
      for (const control of clear ? [] : headInputs()) {
        const required = isOn(control.options?.required) || asked.includes(control.field ?? '')
        if (!control.field || !(required || control.regex)) continue
        made[control.field] = [ruleOf(control, { required, mustFill: required, isEmpty: isBlank, note })]
      }
      host.rules = made
      host.clearValidate()
    },
    changeRule(fields) {
      host.setRules(true)
      const made: Record<string, Rule[]> = {}
      for (const control of headInputs()) {
        const { field = '', regex } = control
        const listed = fields.includes(field)
        if (!regex && (!listed || made[field])) continue
        const required = regex ? isOn(control.options?.required) : true
        made[field] = [ruleOf(control, { required, mustFill: listed, isEmpty: isUnfilledOrZero, note })]
      }
      host.rules = made
    },

    checkValidate() {
      const isRight = Object.keys(host.rules).filter((field) => !check(field)).length === 0
      // Rules of scripts tell their field alone.
      if (!isRight && !host.formError.length) host.formError = Object.values(host.fieldErrors)
      return isRight
    },
    validateField(field) {
      for (const name of [field].flat()) check(name)
    },
    markDrawn(control, drawn) {
      if (drawn && !undrawn.size) return
      for (const field of fieldsIn(control)) {
        if (drawn) undrawn.delete(field)
        else undrawn.add(field)
      }
    },
    clearValidate() {
      for (const field of Object.keys(host.fieldErrors)) delete host.fieldErrors[field]
    },
    resetvalidate(formRef) {
      if (formRef === 'myform') host.clearValidate()
    },
    numValidate(_rule, value, callback) {
      callback(isBlank(value) ? new Error(getLang('不能为空')) : undefined)
    },
    async inputCheck() {},

    setHeadVisible(fields, visible) {
      setOption('visible', visible, ({ field = '' }) => fields.includes(field))
    },
    setHeadReadonly(fields, readonly) {
      setOption('breadonly', readonly, ({ field = '', isfilter }) =>
        fields.length ? fields.includes(field) : !isOn(isfilter),
      )
    },

    setCustomHidden() {
      const fields = Object.keys(host.headHiddenItems)
      if (!fields.length) return
      host.setHeadVisible(fields, true)
      host.setHeadVisible(hiddenOnes(host.headHiddenItems), false)
    },
    setHeadFieldVisible() {
      host.headFieldVisible = true
    },
    async saveHeadHiddenItems() {
      const data = JSON.stringify(hiddenOnes(host.headHiddenItems))
      const request = { formid: host.formid, data }
      if (!(await orAlert(callOperation('sysrun_saveheadhiddenfield', request)))) return
      host.headFieldVisible = false
      host.setCustomHidden()
    },
  }
}

const hiddenOnes = (items: Record<string, boolean>) => Object.keys(items).filter((field) => items[field])

/** The head fields of a control and of all inside it; the columns of a grid belong to its rows. */
function* fieldsIn(control: ControlDescriptor): Generator<string> {
  if (control.field) yield control.field
  if (control.type === 'table') return
  for (const child of childLists(control).flat()) yield* fieldsIn(child)
}
