import { computed, type ComputedRef } from 'vue'
import {
  childLists,
  repeatsRows,
  rowControls,
  walkControls,
  type ControlDescriptor,
  type TableDescriptor,
} from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import type { Host, HostFeature, Provided } from './host'

/** An input in a card that is drawn for each line. */
export interface LineInput {
  control: ControlDescriptor
  /** Where the lines come from, in small letters. */
  body: string
}

/** Lists of the design's controls; they follow every change of the design. */
export interface Walks {
  readonly gridControls: TableDescriptor[]
  /** All controls with a field, for scripts. The system's own code asks for those of the head, or of lines. */
  readonly inputControls: ControlDescriptor[]
  /** Those that edit the head, and the filters. */
  readonly headInputs: ControlDescriptor[]
  readonly lineInputs: LineInput[]
  readonly buttonControls: ControlDescriptor[]
  readonly cardControls: ControlDescriptor[]
  /** What stands there once for each row, whose inputs are `lineInputs`. */
  readonly repeaters: ControlDescriptor[]
  readonly userControls: ControlDescriptor[]
  readonly router: ControlDescriptor | undefined
  findControl(name: string): ControlDescriptor | null
  getConfig(name: string): ControlDescriptor
}

/** Those of portals are told which types count as grids: forms have another one for theirs. */
export const walks =
  (gridTypes: readonly string[] = ['table']): HostFeature<Walks> =>
  (host) =>
    walksOf(host, gridTypes)

function walksOf(host: Host, gridTypes: readonly string[]): Provided<Walks> {
  const controls = computed(() => [...walkControls(host.controls.list)])
  const ofType = (...types: string[]) =>
    computed(() => controls.value.filter(({ type }) => type !== undefined && types.includes(type)))
  const bodies = computed(() => rowControls(controls.value))
  /** Of controls with one name the last counts. */
  const byName = computed(() => new Map(controls.value.map((control) => [control.name, control])))

  return {
    gridControls: ofType(...gridTypes) as ComputedRef<TableDescriptor[]>,
    inputControls: computed(() => [...walkAround(gridTypes, host.controls.list)].filter(dataField)),
    headInputs: computed(() => host.inputControls.filter((control) => !bodies.value.has(control))),
    lineInputs: computed(() =>
      host.inputControls.flatMap((control) => {
        const body = bodies.value.get(control)
        return body === undefined ? [] : [{ control, body }]
      }),
    ),
    buttonControls: ofType('button', 'dropdownbtn'),
    cardControls: ofType('card'),
    repeaters: computed(() => controls.value.filter(repeatsRows)),
    userControls: computed(() =>
      [...walkAround(['portalpart'], host.controls.list)].filter(({ type }) => type === 'portalpart'),
    ),
    router: computed(() => controls.value.filter(({ type }) => type === 'router').at(-1)),
    findControl: (name) => byName.value.get(name) ?? null,
    getConfig: (name) => byName.value.get(name) ?? {},
  }
}

/** Every control, without what stands inside those of some types: a grid's columns, or the controls of a part. */
function* walkAround(
  types: readonly string[],
  controls: readonly ControlDescriptor[],
): Generator<ControlDescriptor> {
  for (const control of controls) {
    yield control
    if (types.includes(control.type ?? '')) continue
    for (const children of childLists(control)) yield* walkAround(types, children)
  }
}
