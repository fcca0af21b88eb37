import { camelize, getCurrentInstance, h, type FunctionalComponent } from 'vue'
import { datePattern, iconClass, kitSize, sizeClass } from '../design-values'
import { isWeekPattern } from '@common/weeks'

type Props = Record<string, unknown>

/** The props of a kit control as a template gives them: stored words mean here what they mean in descriptors. */
export function kitProps(stored: Props): Props {
  const props = Object.fromEntries(
    Object.entries(stored).map(([name, value]) => [name, kitValue(camelize(name), value)]),
  )
  const size = stored.size && sizeClass(stored.size)
  return size ? { ...props, size: kitSize(stored.size), class: [stored.class, size] } : props
}

const reports = ['onUpdate:modelValue', 'onChange', 'onInput']

function kitValue(name: string, value: unknown): unknown {
  if (value && reports.includes(name)) return unlessDrawing(value)
  if (typeof value !== 'string') return value
  if (name === 'format' || name === 'valueFormat') return pickerPattern(value)
  // Some controls take a word such as "success" for their icon.
  if (/^icon$|Icon$/.test(name) && /icon|qelu-/.test(value)) return iconOf(value)
  return value
}

function pickerPattern(stored: string): string {
  if (stored === 'timestamp') return 'x'
  const pattern = datePattern(stored)
  return isWeekPattern(pattern) ? pattern.replace('YYYY', 'GGGG') : pattern
}

/** Ratings, switches and sliders replace an empty value while they are set up. Only the user changes a value. */
function unlessDrawing(listeners: unknown): (...args: unknown[]) => unknown {
  return (...args) => {
    if (getCurrentInstance()) return undefined
    const answers = [listeners]
      .flat()
      .map((listener) => (listener as (...all: unknown[]) => unknown)(...args))
    return answers[0]
  }
}

const icons = new Map<string, FunctionalComponent>()

/** The kit wants a component where designs name classes; the same one each time, or it is drawn anew. */
function iconOf(classes: string): FunctionalComponent {
  const icon = icons.get(classes) ?? (() => h('i', { class: iconClass(classes), style: 'display:flex' }))
  icons.set(classes, icon)
  return icon
}
