/*
 * Makes a designer as a host in design mode, put together from features that work on one shared
 * host object. The core feature holds the design, the undo steps, the selection and the data sets.
 * Its watchers keep the selection inside the design and pass a new name of the selected control on
 * to whatever names it. Code that changes the design calls `touch` afterwards, which marks it
 * unsaved and notes a step; merely selecting does neither.
 */
import { computed, markRaw, toRaw, watch } from 'vue'
import { isOn, type ControlDescriptor, type TableDescriptor } from '@common/design'
import { createHost } from '@/components/host/create-host'
import type { HostFeature, HostOptions } from '@/components/host'
import { copyObject } from '@/lib/format/text'
import { callOperation } from '@/lib/request/operation'
import type { ButtonStates } from './button-states'
import { clipboard } from './clipboard'
import { referencesTo, scriptsNaming } from './control-references'
import { dataSourceNodes } from './data-source-nodes'
import type { Designer, DesignerMembers } from './designer'
import type { DesignerKind } from './kind'
import { designSteps } from './steps'
import { designStore } from './store'
import { findOutermost, pathTo, placeIn, walkAllGroups } from './tree'

/** Whoever makes one stops its scope at its end. */
export function createDesigner(
  kind: DesignerKind,
  formid: string,
  options: Partial<HostOptions> = {},
): Designer {
  // `options` may replace the features listed above it, but not `design`, which is spread over
  // last.
  const designer = createHost({
    features: [
      members(kind),
      kind.buttonStates,
      clipboard,
      designStore(kind),
      kind.look ?? (() => ({})),
    ] as const,
    ...options,
    design: true,
  })
  designer.formid = formid
  return designer as Designer
}

const members =
  (kind: DesignerKind): HostFeature<DesignerMembers, ButtonStates> =>
  (host) => {
    const { newDesign, completeSettings, emptyKeys } = kind
    const controls = newDesign()
    completeSettings(controls.form)
    const steps = designSteps(host)

    // However a control leaves the design, the panel must not go on editing it.
    watch(
      () => (host.selected ? pathTo(host.controls.list, host.selected) : []),
      (path, before) => {
        // An empty path alone isn't enough: the path before must have ended at this same control.
        // Otherwise the form, which stands in no list, would lose its selection at once.
        const last = before.at(-1)
        if (path.length || !last || !host.selected || toRaw(last) !== toRaw(host.selected)) return
        const isLeft = (control: ControlDescriptor) => pathTo(host.controls.list, control).length > 0
        // The innermost holder that is still there. For a text in a column of a row whose column
        // is removed, the path was row, column, text; the column has no type, so the row is
        // selected.
        const holder = before.filter((control) => control.type && isLeft(control)).at(-1)
        if (holder) host.doSelect(holder)
        else host.selForm()
      },
    )

    // Whatever names the selected control goes on doing so: while its name is typed, that may be another one's for a moment.
    let rename: ReturnType<DesignerMembers['followName']> = () => undefined
    // Must run before the watcher below: followers take the present name when they are made, so
    // they have to exist before the first letter changes.
    watch(
      () => host.selected,
      (control) => (rename = control ? host.followName(control) : () => undefined),
      { flush: 'sync' },
    )
    // A change of selection changes the name too, but renames nothing; only a new name of the same
    // control does.
    watch(
      () => [host.selected, host.selected?.name] as const,
      ([control, name], [before]) => control === before && rename(name),
      { flush: 'sync' },
    )

    return {
      kind: markRaw(kind),
      isTreeRoot: true,
      controls,
      steps,
      selected: null,
      isUnsaved: false,
      datasource: undefined,

      doSelect(descriptor) {
        // Keys that are already there keep their values. The missing ones are added without a step
        // or an unsaved mark.
        const keys = emptyKeys[String(descriptor?.type)] ?? []
        for (const key of keys) if (descriptor && !(key in descriptor)) descriptor[key] = ''
        host.selected = descriptor
      },

      selForm() {
        const { form } = host.controls
        kind.settingsTool.complete(form)
        host.selected = form
      },

      followName(control) {
        // Each of these starts from the name the control has now, so this has to be called before
        // the name changes.
        const followers = [
          referencesTo(control, host.controls.list),
          scriptsNaming(control, host.controls),
          host.statesFor(control.name),
        ]
        return (name) => {
          for (const follow of followers) follow(name)
        }
      },

      removeControl(control, list) {
        // Without this check a place of -1 would make `splice` take out the last entry.
        const place = placeIn(list, control)
        if (place < 0) return
        list.splice(place, 1)
        host.touch()
      },

      touch() {
        host.isUnsaved = true
        steps.note()
      },

      setDataList(entries) {
        host.datasource = entries
      },

      // Answers that nothing was read, until the page puts its own reader here.
      readDataSets: async () => false,

      // The data model panel folds and unfolds what stands in its entries, and controls may take columns from here.
      DataSource: computed(() => dataSourceNodes(copyObject(toRaw(host.datasource ?? [])))),
      gridControls: computed(
        () =>
          findOutermost(
            host.controls.list,
            ({ type, databind }) => type === 'table' || (type === 'card' && isOn(databind)),
          ) as TableDescriptor[],
      ),
      viewsControl: computed(() =>
        [...walkAllGroups(host.controls.list)].filter(({ type }) => type === 'view'),
      ),

      // Macros show literally on the canvas.
      transLateValue: <Value>(value: Value) => value,

      /** The canvas does without the global style sheet when it can't be had. */
      async loadCss() {
        // A failed call is logged and gives undefined, which the next line passes over.
        const css = await callOperation('sysrun_getcss').catch(console.error)
        if (typeof css === 'string') host.formcss1 = css
      },
    }
  }
