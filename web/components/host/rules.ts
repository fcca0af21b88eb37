import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { requestFaults } from '@common/request-faults'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { getLang } from '@/lib/translation'
import { isClosedToApprover, stepRules } from './approval/step-rules'
import { orAlert } from './busy-or-alert'
import { findError, isUnfilled, isUnfilledOrZero, ruleOf, type Rule } from './field-rules'
import type { Host, HostFeature } from './host'
import { askHiddenFields } from './load/form-data'
import { inputsOnPage } from './on-page'
import { followParts, headInputsOf } from './parts'

/** Which head fields must be filled and how, and which are shown or locked. */
export interface Rules {
  rules: Record<string, Rule[]>
  /** What is wrong with a field, as its control shows it. */
  fieldErrors: Record<string, string>
  /** What was found wrong while the whole form was checked. */
  formError: string[]
  /** Fields that the user hides. */
  headHiddenItems: Record<string, boolean>
  /** They did not come: the form shows all fields. */
  lacksHiddenItems: boolean
  headFieldVisible: boolean
  setRules(clear?: boolean): void
  /** Edits begin with the rules of the design; a record that is only read has none until they are asked for here. */
  ensureRules(): void
  changeRule(fields: string[]): void
  checkValidate(): boolean
  clearValidate(): void
  resetvalidate(formRef: string): void
  validateField(field: string | string[]): void
  numValidate(rule: unknown, value: unknown, callback: (error?: Error) => void): void
  inputCheck(): Promise<void>
  setHeadVisible(fields: string[], visible: boolean): void
  setHeadReadonly(fields: string[], readonly: boolean): void
  setCustomHidden(): void
  setHeadFieldVisible(): Promise<void>
  saveHeadHiddenItems(items?: Record<string, boolean>): Promise<void>
}

/** Nobody hides these for themselves: an input demands them, though others of the same field may not. */
export function requiredFields(host: Pick<Host, 'headInputs'>): Set<string | undefined> {
  const required = headInputsOf(host).filter(({ options }) => isOn(options?.required))
  return new Set(required.map(({ field }) => field))
}

/** Who has hidden a field for themselves would look in vain for what a script or a step demands. */
export function showDemanded(host: Host & Rules, fields: readonly string[]): void {
  const { hiddenfield = [] } = stepRules(host, undefined)
  const hidden = fields.filter((field) => host.headHiddenItems[field] && !hiddenfield.includes(field))
  if (hidden.length) host.setHeadVisible(hidden, true)
}

const addNone = () => undefined

export const rules: HostFeature<Rules> = (host) => {
  /** Filter inputs hold no value of the record; lists check them when they load. */
  const recordInputs = (inputs = headInputsOf(host)) => inputs.filter(({ isfilter }) => !isOn(isfilter))

  type Made = Record<string, Rule[]>
  /** Writes the rule of an input, as the last of `setRules` and `changeRule` wants it. */
  let addRule: (made: Made, control: ControlDescriptor) => void = addNone
  /** The fields whose rules come from inputs. With a part its inputs go, and nobody can fill them. */
  const ruled = new Set<string | undefined>()

  function addRules(made: Made, inputs?: ControlDescriptor[]): void {
    for (const control of recordInputs(inputs)) {
      const { field = '' } = control
      // Their inputs are closed.
      if (isClosedToApprover(host, field) || host.lostfields.head.includes(field)) continue
      addRule(made, control)
      ruled.add(control.field)
    }
  }

  function makeRules(add: typeof addRule): void {
    addRule = add
    ruled.clear()
    const made: Made = {}
    addRules(made)
    host.rules = made
  }

  followParts(host, ({ headInputs }) => {
    addRules(host.rules, headInputs)
    const hidden = chosenByUser('hidden')
    for (const control of recordInputs(headInputs))
      if (hidden.includes(control.field ?? '')) (control.options ??= {}).visible = false
  })

  /** The fields that the user has hidden, or shown again. Those that have become required since stay as designed. */
  function chosenByUser(state: 'hidden' | 'shown'): string[] {
    const required = requiredFields(host)
    const chosen = Object.entries(host.headHiddenItems).filter(
      ([field, isHidden]) => Boolean(isHidden) === (state === 'hidden') && !required.has(field),
    )
    return chosen.map(([field]) => field)
  }

  const note = (finding: string) => {
    if (!host.formError.includes(finding)) host.formError.push(finding)
  }

  /** Nobody can fill a field whose controls are all hidden. Scripts have rules for fields without controls, too. */
  function hiddenFields(): Set<string | undefined> {
    const inputs = recordInputs()
    const hidden = new Set([...ruled, ...inputs.map(({ field }) => field)])
    const isEntered = (input: ControlDescriptor) => fieldOf(input).holds !== 'nothing'
    const filled = new Set(inputs.filter(isEntered).map(({ field }) => field))
    for (const input of inputsOnPage(host, inputs)) {
      // A label alone counts: scripts fill what it shows.
      if (isEntered(input) || !filled.has(input.field)) hidden.delete(input.field)
    }
    return hidden
  }

  function check(fields: readonly string[]): boolean {
    const hidden = hiddenFields()
    const wrong = fields.filter((field) => {
      const error = hidden.has(field) ? '' : findError(host.rules[field], host.data[field])
      if (error) host.fieldErrors[field] = error
      else delete host.fieldErrors[field]
      return error
    })
    return !wrong.length
  }

  function setOption(name: string, value: boolean, concerns: (control: ControlDescriptor) => boolean) {
    for (const control of headInputsOf(host)) {
      if (concerns(control)) (control.options ??= {})[name] = value
    }
  }

  return {
    rules: {},
    fieldErrors: {},
    formError: [],
    headHiddenItems: {},
    lacksHiddenItems: false,
    headFieldVisible: false,

    setRules(clear) {
      const asked = (host.isapproving && host.approvehead?.require) || []
      const addDesigned: typeof addRule = (made, control) => {
        const required = isOn(control.options?.required) || asked.includes(control.field ?? '')
        if (!control.field || !(required || control.regex)) return
        made[control.field] = [ruleOf(control, { required, mustFill: required, isEmpty: isUnfilled, note })]
      }
      makeRules(clear ? addNone : addDesigned)
      host.clearValidate()
    },
    ensureRules() {
      if (addRule === addNone) host.setRules()
    },
    changeRule(fields) {
      host.setRules(true)
      makeRules((made, control) => {
        const { field = '', regex } = control
        const listed = fields.includes(field)
        if (!regex && (!listed || made[field])) return
        const required = regex ? isOn(control.options?.required) : true
        made[field] = [ruleOf(control, { required, mustFill: listed, isEmpty: isUnfilledOrZero, note })]
      })
      showDemanded(host, fields)
    },

    checkValidate() {
      const isRight = check(Object.keys(host.rules))
      // Rules of scripts tell their field alone.
      if (!isRight && !host.formError.length) host.formError = Object.values(host.fieldErrors)
      return isRight
    },
    validateField(field) {
      check([field].flat())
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
      host.setHeadVisible(chosenByUser('shown'), true)
      host.setHeadVisible(chosenByUser('hidden'), false)
      // The approver's step has the last word.
      if (host.isapproving) host.setApproveFieldVisible?.()
    },
    async setHeadFieldVisible() {
      if (host.lacksHiddenItems) {
        // What the user chooses now would be stored in place of them.
        const hidden = await askHiddenFields(host)
        if (!hidden) return toast.warning(requestFaults.lost)
        host.headHiddenItems = hidden
        host.lacksHiddenItems = false
        host.setCustomHidden()
      }
      host.headFieldVisible = true
    },
    async saveHeadHiddenItems(items = host.headHiddenItems) {
      const data = JSON.stringify(hiddenOnes(items))
      const request = { formid: host.formid, data }
      if (!(await orAlert(callOperation('sysrun_saveheadhiddenfield', request)))) return
      host.headHiddenItems = { ...items }
      host.headFieldVisible = false
      host.setCustomHidden()
    },
  }
}

const hiddenOnes = (items: Record<string, boolean>) => Object.keys(items).filter((field) => items[field])
