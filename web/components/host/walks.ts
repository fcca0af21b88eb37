import { computed } from 'vue'
import { childLists, walkControls, type ControlDescriptor, type TableDescriptor } from '@common/design'
import type { HostFeature } from './host'

/** Lists of the design's controls; they follow every change of the design. */
export interface Walks {
  readonly gridControls: TableDescriptor[]
  /** Controls that edit a field. */
  readonly inputControls: ControlDescriptor[]
  readonly buttonControls: ControlDescriptor[]
  readonly cardControls: ControlDescriptor[]
  readonly userControls: ControlDescriptor[]
  readonly router: ControlDescriptor | undefined
  findControl(name: string): ControlDescriptor | null
  getConfig(name: string): ControlDescriptor
}

export const walks: HostFeature<Walks> = (host) => {
  const controls = computed(() => [...walkControls(host.controls.list)])
  const ofType = (...types: string[]) =>
    computed(() => controls.value.filter(({ type }) => type !== undefined && types.includes(type)))
  /** Of controls with one name the last counts. */
  const byName = computed(() => new Map(controls.value.map((control) => [control.name, control])))

  return {
    gridControls: computed(() => controls.value.filter(isGrid)),
    inputControls: computed(() =>
      [...walkAround('table', host.controls.list)].filter(({ coltype, field }) => !coltype && field),
    ),
    buttonControls: ofType('button', 'dropdownbtn'),
    cardControls: ofType('card'),
    userControls: computed(() =>
      [...walkAround('portalpart', host.controls.list)].filter(({ type }) => type === 'portalpart'),
    ),
    router: computed(() => controls.value.filter(({ type }) => type === 'router').at(-1)),
    findControl: (name) => byName.value.get(name) ?? null,
    getConfig: (name) => byName.value.get(name) ?? {},
  }
}

function isGrid(control: ControlDescriptor): control is TableDescriptor {
  return control.type === 'table'
}

/** Every control, without what stands inside those of one type: a grid's columns, or the controls of a part. */
function* walkAround(type: string, controls: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of controls) {
    yield control
    if (control.type === type) continue
    for (const children of childLists(control)) yield* walkAround(type, children)
  }
}
