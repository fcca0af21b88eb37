import { h, type Component, type FunctionalComponent } from 'vue'

/**
 * A dialog or drawer whose content may use the Tab key itself, as tables do to go on to the next cell. The kit looks only
 * at what has the keyboard afterwards, and would lead on from there: from the last field to the button that closes.
 */
export function withKeptTab<Frame extends Component>(frame: Frame): Frame {
  const framed: FunctionalComponent = (attributes, { slots }) =>
    h(frame, { ...attributes, onKeydown: keepTab }, slots)
  framed.inheritAttrs = false
  return framed as Component as Frame
}

/** The kit listens at the same element, after this. */
function keepTab(event: KeyboardEvent): void {
  if (event.key === 'Tab' && event.defaultPrevented) event.stopImmediatePropagation()
}
