/*
 * Locks and frees the buttons of a form and runs the default command of a button. A status run
 * writes the same `disabled` flags in three passes, each overruling the one before: the designer's
 * row, the steps that the record's state demands, and the user's rights. The order must stay, or a
 * later pass could free what a right forbids.
 */
import { answersTo, buttonMeant, recordSteps, rowOf } from './button-states'
import type { FormFeature, FormHost, Row } from './host'

/** Which buttons may be pressed. */
export interface Buttons {
  /** The button that started the current command. */
  currentbtnname: string
  /** What the designer decided for each button after each other one. */
  btnstatus: Row[]
  /** The user's rights. */
  btnauthdata: { cbtnid: string; bauth: string }[]
  setButtonName(name: string): void
  setButtonDisabled(names: string[], disabled: boolean): void
  setButtonStatus(name?: string): void
  /** What a button of this kind does when it has no script. */
  runButtonFunction(kind: unknown): Promise<void>
}

const commandOf: Record<string, (host: FormHost) => unknown> = {
  add: (host) => host.addVoucher(),
  edit: (host) => host.editVoucher(),
  giveup: (host) => host.giveUp(),
  del: (host) => host.deleteVoucher(),
  save: (host) => host.saveVoucher(),
  commit: (host) => host.commitVoucher(true),
  uncommit: (host) => host.commitVoucher(false),
  very: (host) => host.verifyVoucher(true),
  unvery: (host) => host.verifyVoucher(false),
}

export const buttons: FormFeature<Buttons> = (host) => ({
  currentbtnname: 'button_save',
  btnstatus: [],
  btnauthdata: [],

  setButtonName(name) {
    host.currentbtnname = name
  },
  // One name may reach several buttons; those that no name reaches keep their state.
  setButtonDisabled(names, disabled) {
    for (const button of host.buttonControls) {
      if (names.some((name) => answersTo(button, name))) button.disabled = disabled
    }
  },
  setButtonStatus(given) {
    const wanted = given || host.currentbtnname || 'save'
    const meant = buttonMeant(host.buttonControls, wanted)
    // Without a matching button the name is kept as given, so that a designer's row may still be
    // found by it.
    const name = meant ?? wanted
    const decided = rowOf(host.btnstatus, name, meant)
    // A missing row or cell unlocks the button, so nothing is left from the last run.
    for (const button of host.buttonControls) {
      button.disabled = String(decided?.[button.name ?? ''] ?? '') === '1'
    }
    for (const [names, disabled] of recordSteps(host, name)) host.setButtonDisabled(names, disabled)

    // Rights only lock: a `bauth` of 1 frees nothing that an earlier pass has locked.
    const forbidden = host.btnauthdata.filter(({ bauth }) => String(bauth) !== '1')
    if (forbidden.length)
      host.setButtonDisabled(
        forbidden.map(({ cbtnid }) => cbtnid),
        true,
      )
  },
  async runButtonFunction(kind) {
    await commandOf[String(kind)]?.(host)
  },
})
