import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'

/** How scripts write what a button of each function does. */
const commands = {
  add: 'addVoucher(',
  edit: 'editVoucher(',
  giveup: 'giveUp(',
  del: 'deleteVoucher(',
  save: 'saveVoucher(',
  commit: 'commitVoucher(true',
  uncommit: 'commitVoucher(false',
  very: 'verifyVoucher(true',
  unvery: 'verifyVoucher(false',
}
export type ButtonFunction = keyof typeof commands
const functions = Object.keys(commands) as ButtonFunction[]

/** What a click on a button does with the record: with a script of its own it does what that says. */
export function functionsOf({ btnfun, clickevent }: ControlDescriptor): ButtonFunction[] {
  const script = textOf(clickevent).trim()
  return functions.filter((name) => (script ? script.includes(`form.${commands[name]}`) : btnfun === name))
}

/** It has the name and the states of one function, and a script for another one. */
export const isMisleading = (button: ControlDescriptor): boolean => {
  const done = functionsOf(button)
  return functions.some((name) => name === button.btnfun && done.length > 0 && !done.includes(name))
}
