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
import { freeClass, freeName } from '@common/control-names'
import { selectionColumn } from '@common/control-options'
import { isOn, walkControls, type ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { copyObject } from '@/lib/format/text'
import { exeCommandCopyText } from '@/lib/format/clipboard'
import { newKey } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import type { Designer } from '../core/designer'
import { receive, type DropRule, type DropRules } from '../core/drop'
import { keysFor, renew } from '../core/keys'
import { placeIn, removalQuestion } from '../core/tree'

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
  revealed: ShallowRef<WeakSet<object>>
  /** A control that its new list has turned away, until its old one has let go of it. */
  refused?: ControlDescriptor | undefined
  select(control: ControlDescriptor): void
  /** Completes and selects a control that has just come into a list. False: it is not allowed there. */
  receive(control: ControlDescriptor, rule: DropRule): boolean
  copy(control: ControlDescriptor, list: ControlDescriptor[]): void
  /** Asks first, and gives whether the control is gone. */
  remove(control: ControlDescriptor, list: ControlDescriptor[]): Promise<boolean>
}

export interface CanvasList {
  rule: DropRule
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
    revealed: shallowRef(new WeakSet()),

    select: (control) => select(designer, control),

    receive: (control, rule) => takeIn(designer, control, rule),

    /** The copy stands before its source, whose text is what can be pasted. */
    copy(control, list) {
      const copy = copyObject(control)
      renew(copy, designer)
      exeCommandCopyText(JSON.stringify(control))
      list.splice(placeIn(list, control), 0, copy)
      designer.touch()
      toast.done('复制成功')
    },

    async remove(control, list) {
      if (!window.confirm(removalQuestion(control, '确认要删除组件吗'))) return false
      await nextTick()
      designer.removeControl(control, list)
      // What is selected from here on.
      await nextTick()
      return true
    },
  }
  provide(canvasKey, canvas)
  return canvas
}

function select(designer: Designer, control: ControlDescriptor): void {
  complete(control)
  designer.doSelect(control)
}

/** Completes and selects a control that has just come into a list of the design. False: it is not allowed there. */
export function takeIn(designer: Designer, control: ControlDescriptor, rule: DropRule): boolean {
  const isFresh = !control.key
  const { isRefused, warning } = receive(control, rule, {
    newKey: keysFor(designer.controls.list),
    now: Date.now,
  })
  if (warning) toast.warning(asMarkup(warning))
  if (isRefused) return false
  if (isFresh) begin(control, designer.controls.list)
  designer.touch()
  select(designer, control)
  return true
}

/** Gives a fresh control a name of its own, and files of its own; and boxes to lines, which people tick to delete them. */
function begin(control: ControlDescriptor, design: readonly ControlDescriptor[]): void {
  const others = [...walkControls(design)].filter((other) => toRaw(other) !== toRaw(control))
  const { name, options } = control
  if (name) control.name = freeName(name, new Set(others.map((other) => other.name)))
  if (isOn(control.addrow)) control.cols = [{ ...selectionColumn }, ...(control.cols ?? [])]
  if (options?.classcode)
    options.classcode = freeClass(
      String(options.classcode),
      new Set(others.map((other) => other.options?.classcode)),
    )
}

/** What panel and grid need of a control that is selected for the first time. */
function complete(control: ControlDescriptor): void {
  if (control.type === 'table') for (const column of control.cols ?? []) column.key ||= newKey()
  if (control.type === 'searchbutton') control.options ??= { inline: 'block' }
}
