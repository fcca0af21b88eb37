import { computed, watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { HostFeature } from '@/components/host'
import type { DesignerMembers } from './designer'
import { readText } from './read-text'
import { allGroups, findOutermost } from './tree'

/** Which buttons are disabled once a certain one was pressed. */
export interface StateRow {
  /** The name of the button that was pressed; the form's state is called after it. */
  target: string
  targettext?: string
  targetfun?: string
  /** "1": who may press it is a matter of rights. */
  btnauth?: string
  /** By the name of a button: "1" for disabled. */
  [button: string]: unknown
}

export interface DesignButton {
  name: string
  icon: string
  text: string
  btnfun: string
}

export interface ButtonStates {
  /** A row for each button of the design. */
  btnstatus: StateRow[]
  readonly buttons: readonly DesignButton[]
  /** Reads the stored text, which may be faulty. What it gives takes the rows over, once their design is there. */
  readStates(text: unknown): () => void
  /** What is stored with the design. */
  statesText(): string
  /** Gives what hands the states of a button on to the name that it or its copy gets. */
  statesFor(button: unknown): (name: unknown) => void
}

/** For designers that edit them. */
export const buttonStates: HostFeature<ButtonStates, Pick<DesignerMembers, 'controls'>> = (host) => {
  // The same list while nothing in it differs: a design changes with every key that is typed.
  const buttons = computed<readonly DesignButton[]>((before) => {
    const now = buttonsOf(host.controls.list)
    return before && JSON.stringify(before) === JSON.stringify(now) ? before : now
  })
  /** Those of buttons that are gone, too: what was cut may be pasted. */
  const former = new Map<unknown, StateRow>()
  const setRows = (rows: readonly StateRow[]) => {
    host.btnstatus = stateRows(rows, host.buttons)
    for (const row of rows) former.set(row.target, row)
  }
  watch(buttons, () => setRows(host.btnstatus))

  return {
    btnstatus: [],
    buttons,
    readStates(text) {
      const rows = readText<StateRow[]>(text) ?? []
      return () => setRows(rows)
    },
    statesText: () => JSON.stringify(host.btnstatus),
    statesFor(button) {
      let known = button
      let rows: readonly StateRow[] | undefined
      return (name) => {
        rows ??= host.btnstatus
        const row = rows.find(({ target }) => target === known) ?? former.get(known)
        // While it is typed, the name may be another button's for a moment.
        if (!row || !name || (name !== known && rows.some(({ target }) => target === name))) return
        const others = rows.filter(({ target }) => target !== name)
        const isGone = !host.buttons.some((other) => other.name === known)
        host.btnstatus = [...others, { ...row, target: String(name) }].map((state): StateRow => {
          const { [String(known)]: value = '0', ...rest } = state
          return { ...(isGone ? rest : state), target: state.target, [String(name)]: value }
        })
        known = name
        rows = undefined
      }
    },
  }
}

/** For designers that know nothing of them: what is stored goes back as it came. */
export const carriedStates: HostFeature<ButtonStates> = () => {
  let stored = '[]'
  return {
    btnstatus: [],
    buttons: [],
    readStates: (text) => () => {
      const states = typeof text === 'string' ? text.trim() : ''
      stored = !states || states === 'null' ? '[]' : String(text)
    },
    statesText: () => stored,
    statesFor: () => () => undefined,
  }
}

function buttonsOf(controls: readonly ControlDescriptor[]): DesignButton[] {
  return findOutermost(controls, ({ type }) => type === 'button' || type === 'dropdownbtn', allGroups)
    .filter(({ name }) => name)
    .map(({ name = '', icon, text, btnfun }) => ({
      name,
      icon: String(icon ?? ''),
      text: String(text ?? ''),
      btnfun: String(btnfun ?? ''),
    }))
}

/** One row for each button, in their order. Rows of other buttons go; what they left in those that stay remains. */
function stateRows(rows: readonly StateRow[], buttons: readonly DesignButton[]): StateRow[] {
  return buttons.map(({ name, text, btnfun }) => {
    const row = rows.find(({ target }) => target === name) ?? { target: name }
    // Known members keep their place and value.
    const full: StateRow = { ...row, targettext: text, targetfun: btnfun }
    for (const button of buttons) if (!Object.hasOwn(full, button.name)) full[button.name] = '0'
    return full
  })
}
