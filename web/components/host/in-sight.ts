import { getCurrentInstance, onScopeDispose, toRaw } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { isDisplayed } from '@/lib/page/displayed'
import type { Host } from './host'

type Place = () => boolean

/** Where controls are drawn, by their descriptor: in the rows of a card many times. */
const places = new WeakMap<object, Set<Place>>()

/** Whether a component can be seen; one that isn't drawn yet may be soon. For its setup. */
export function displayOfComponent(): Place {
  const component = getCurrentInstance()?.proxy
  return () => !(component?.$el instanceof Element) || isDisplayed(component.$el)
}

/** Called while an item is set up. */
export function followDisplay(control: ControlDescriptor): void {
  const drawn = places.get(toRaw(control)) ?? new Set()
  const place = displayOfComponent()
  places.set(toRaw(control), drawn.add(place))
  onScopeDispose(() => drawn.delete(place))
}

function isHidden(value: object): boolean {
  const drawn = places.get(toRaw(value))
  return Boolean(drawn?.size) && ![...(drawn ?? [])].some((isSeen) => isSeen())
}

/** The designs of placed parts, by what places them. Their controls show data sets of the page too. */
const designs = new WeakMap<object, () => unknown>()

export function followDesign(placed: ControlDescriptor, design: () => unknown): void {
  designs.set(toRaw(placed), design)
}

/**
 * Whether anybody may see what a data set brings. Nobody does while its page isn't displayed, or when all that names it,
 * be it a control, a text or a script, stands in closed tabs, panels and drawers.
 */
export function isInSight(host: Host, dataSet: string): boolean {
  if (!host.options.isDisplayed()) return false
  const others = host.dsconfig.filter(({ DsCode }) => DsCode !== dataSet)
  const design = [toRaw(host.controls), others.map(({ Script, AjaxPara }) => [Script, AjaxPara])]
  return names(design, dataSet, isHidden) || !names(design, dataSet, () => false)
}

/** Data sets that a script doesn't call by a plain name may be any. */
const reachesAny = /\bremotedata\b(?!\s*(?:\?\.|\.)\s*[\p{L}_$]|\s*(?:\?\.\s*)?\[\s*(["'`])[^"'`$]*\1\s*\])/u

function names(design: unknown, dataSet: string, isLeftOut: (value: object) => boolean): boolean {
  const name = dataSet.toLowerCase()
  const isNamedIn = (text: string) => text.toLowerCase().includes(name) || reachesAny.test(text)
  const known = new Set<object>()
  function find(value: unknown): boolean {
    if (typeof value === 'string') return isNamedIn(value)
    if (typeof value !== 'object' || value === null || known.has(value) || isLeftOut(value)) return false
    known.add(value)
    // What a component's own code shows is not known here.
    if ((value as ControlDescriptor).type === 'usercomp' || find(designs.get(toRaw(value))?.())) return true
    return Object.values(value).some(find)
  }
  return find(design)
}
