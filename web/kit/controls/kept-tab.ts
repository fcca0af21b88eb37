import { defineComponent, h, mergeProps, type Component } from 'vue'
import { enterPage, keyboardOwner } from '../keyboard-hold'

/**
 * A dialog or drawer whose content may use the Tab key itself, as tables do to go on to the next cell. The kit looks only
 * at what has the keyboard afterwards, and would lead on from there: from the last field to the button that closes.
 * Once it is closed, the keyboard is where it was before, also when a mask had taken it meanwhile.
 */
export function withKeptTab<Frame extends Component>(frame: Frame): Frame {
  return defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, slots }) {
      // One that comes with its page says nothing of being opened.
      let opener = keyboardOwner()
      const own = {
        onKeydown: keepTab,
        onOpen: () => (opener = keyboardOwner()),
        onClosed: () => void (opener instanceof HTMLElement && opener.isConnected && enterPage(opener)),
      }
      return () => h(frame, mergeProps(attrs, own), slots)
    },
  }) as Component as Frame
}

/** The kit listens at the same element, after this. */
function keepTab(event: KeyboardEvent): void {
  if (event.key === 'Tab' && event.defaultPrevented) event.stopImmediatePropagation()
}
