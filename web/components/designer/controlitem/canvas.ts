import {
  inject,
  nextTick,
  provide,
  ref,
  shallowRef,
  toRaw,
  type InjectionKey,
  type Ref,
  type ShallowRef,
} from 'vue'
import { freeName } from '@common/control-names'
import { walkControls, type ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { copyObject } from '@/lib/format/text'
import { exeCommandCopyText } from '@/lib/format/clipboard'
import { newKey, renewKeys } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import type { Designer } from '../core/designer'
import { receive, type DropRule, type DropRules } from '../core/drop'
import { keysFor } from '../core/keys'
import { pathTo } from '../core/tree'

/** What the items and lists of one canvas share. */
export interface Canvas {
  designer: Designer
  rules: DropRules
  /** The elements of controls, and what stands behind those of lists. */
  elements: WeakMap<object, HTMLElement>
  lists: WeakMap<Element, CanvasList>
  /** Counts what comes, goes and moves. */
  changes: Ref<number>
  /** The control that closed parts are to show, with all that hold it. */
  revealed: ShallowRef<ReadonlySet<object>>
  select(control: ControlDescriptor): void
  /** Completes a control that has just come into a list. False: it is not allowed there. */
  receive(control: ControlDescriptor, into: Receiver): boolean
  copy(control: ControlDescriptor, list: ControlDescriptor[]): void
  remove(control: ControlDescriptor, list: ControlDescriptor[]): void
}

/** The list that takes a control in. */
export interface Receiver {
  rule: DropRule
  /** The control whose list it is; the page's own list has none. */
  owner?: ControlDescriptor | undefined
}

export interface CanvasList extends Receiver {
  current(): ControlDescriptor[]
  /** Changes what it holds, in place. */
  put(next: readonly ControlDescriptor[]): void
}

const canvasKey: InjectionKey<Canvas> = Symbol('canvas')

export function useCanvas(): Canvas {
  const canvas = inject(canvasKey)
  if (!canvas) throw new Error('This part needs a canvas around it')
  return canvas
}

export function provideCanvas(designer: Designer): Canvas {
  const canvas: Canvas = {
    designer,
    rules: designer.kind.rules,
    elements: new WeakMap(),
    lists: new WeakMap(),
    changes: ref(0),
    revealed: shallowRef(new Set()),

    select: (control) => select(designer, control),

    receive: (control, into) => takeIn(designer, control, into),

    /** The copy stands before its source, whose text is what can be pasted. */
    copy(control, list) {
      const copy = copyObject(control)
      copy.key ||= 'new'
      renewKeys([copy], keysFor(designer.controls.list))
      exeCommandCopyText(JSON.stringify(control))
      list.splice(placeIn(list, control), 0, copy)
      designer.touch()
      toast.done('复制成功')
    },

    remove(control, list) {
      if (!window.confirm('确认要删除组件吗')) return
      void nextTick(() => {
        const place = placeIn(list, control)
        if (place < 0) return
        const { selected, kind, controls } = designer
        const isLost = kind.forgetsDeleted && selected && pathTo([control], selected).length > 0
        list.splice(place, 1)
        designer.touch()
        if (isLost) designer.doSelect(controls.form)
      })
    },
  }
  provide(canvasKey, canvas)
  return canvas
}

function select(designer: Designer, control: ControlDescriptor): void {
  complete(control)
  designer.doSelect(control)
}

/** Completes a control that has just come into a list of the design. False: it is not allowed there. */
export function takeIn(designer: Designer, control: ControlDescriptor, { rule, owner }: Receiver): boolean {
  const isFresh = !control.key
  const { isRefused, selects, warning } = receive(control, rule, {
    newKey: keysFor(designer.controls.list),
    now: Date.now,
  })
  if (warning) toast.warning(asMarkup(warning))
  if (isRefused) return false
  if (isFresh && control.name) control.name = freeName(control.name, namesBeside(designer, control))
  designer.touch()
  if (selects === 'control') select(designer, control)
  if (selects === 'holder' && owner) select(designer, owner)
  return true
}

function namesBeside({ controls }: Designer, control: ControlDescriptor): Set<unknown> {
  const others = [...walkControls(controls.list)].filter((other) => toRaw(other) !== toRaw(control))
  return new Set(others.map(({ name }) => name))
}

export function placeIn(list: readonly ControlDescriptor[], control: ControlDescriptor): number {
  return list.findIndex((other) => toRaw(other) === toRaw(control))
}

/** What panel and grid need of a control that is selected for the first time. */
function complete(control: ControlDescriptor): void {
  if (control.type === 'table') for (const column of control.cols ?? []) column.key ||= newKey()
  if (control.type === 'searchbutton') control.options ??= { inline: 'block' }
}
