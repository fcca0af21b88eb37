/*
 * Fetches a form's stored design and turns the reply into parameters, button states and a list of
 * controls. The request and the reading are separate steps, so a caller can ask again after a
 * sign-on and read only the last reply. Reading fills the host's `datapara` and `parainfo` before
 * the design is parsed. Whatever rules the form out ends in a thrown `LoadStop`, so code after a
 * successful read can rely on a design.
 */
import { nameListsApart } from '@common/control-names'
import { isOn, type FormDesign } from '@common/design'
import { asText } from '@common/heard'
import { parseRecord } from '@common/record-text'
import { isRefused } from '@common/reply'
import { say } from '@common/sentence'
import type { FormParameter } from '@common/wire/form'
import type { DesignReply } from '@common/wire/stored-design'
import { alertBox, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { isProduc } from '@/lib/server'
import type { FormHost, Host } from '../host'
import { builtInForms } from './built-in-forms'
import { LoadStop, refuse } from './stop'
import { readStored } from './stored'

export function askDesign({ formid }: FormHost): Promise<DesignReply> {
  const isBuiltIn = isProduc() && builtInForms.has(formid)
  return callOperation('vue_getdesignmodel', { formid, design: isBuiltIn ? '0' : '1' })
}

/** Takes parameters and button states of the reply and gives the design, which the host has not got yet. */
export function readDesign(host: FormHost, { msg: refusal = '', ...reply }: DesignReply): FormDesign {
  if (isRefused(reply)) return stopWith(refusal || '操作失败', reply.nosession)
  if (reply.result === 'forbidden' && isProduc()) return refuse(host)
  takeFormParameters(host, parseRecord<FormParameter[] | null>(reply.result1) ?? [], formParameter)
  // A textual result, such as 'forbidden' outside production, falls back to an empty object and so
  // stops at the missing controls.
  const { formcontrols, btnstatus } = (typeof reply.result === 'object' && reply.result) || {}
  if (!formcontrols) return stopWith('Form格式不存在')
  const design = parseDesign(host.formid, formcontrols)
  // A suspended form still opens when the reply has `goeson` and the form was given a key; either
  // alone isn't enough.
  if (isOn(design.form.stopuse) && !(reply.goeson && host.formpara.key)) {
    void alertBox('该功能暂停使用')
    // The placeholder stays.
    throw new LoadStop()
  }
  host.btnstatus = readStored('按钮状态', btnstatus, [])
  return design
}

export function parseDesign(formid: string, text: unknown): FormDesign {
  try {
    const { form, list } = parseRecord<Partial<FormDesign>>(text)
    const design = { form: form ?? {}, list: list ?? [] }
    // Stays inside the try, so that a failure over list names also stops the load with the format
    // message.
    nameListsApart(design.list)
    return design
  } catch (error) {
    console.error(error)
    return stopWith(asText(say`Form[${formid}]格式错误:${failureText(error)}`))
  }
}

export function stopWith(fault: string, needsUser?: boolean): never {
  void alertBox(fault)
  throw new LoadStop(fault, needsUser)
}

/** Forms read a parameter from their opener, else from the page's address. */
function formParameter(host: FormHost, { cparaname: name, cdefvalue }: FormParameter): unknown {
  // Presence decides, not content: an opener's '' wins over the address and over a default of 'a'.
  const given = [host.formpara, host.options.query].find((values) => name in values)
  return given ? given[name] : cdefvalue
}

export function takeFormParameters<Kind extends Host>(
  host: Kind,
  parameters: readonly FormParameter[],
  valueOf: (host: Kind, parameter: FormParameter) => unknown,
  optional = /^true$/i,
): void {
  for (const parameter of parameters) {
    const { cparaname: name, ballownull } = parameter
    const value = valueOf(host, parameter)
    // Only null, undefined and '' count as empty, so 0 and false pass. Parameters before the
    // failing one stay on the host.
    if (!optional.test(String(ballownull)) && (value ?? '') === '') {
      toast.hint(say`Form参数[${name}]不允许为空`)
      throw new LoadStop(asText(say`Form参数[${name}]不允许为空`))
    }
    host.datapara[name] = value
    host.parainfo[name] = { info: parameter, value }
  }
}
