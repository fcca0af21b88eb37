import { phonePageObject, type PhonePage } from '@common/bridge'
import { answerPhone } from './phone-around'
import { holdsUnsaved } from './unsaved'

/** For a page that the phone app shows in a frame: what the app asks it, and how. */
export function standInPhone(backButton: Pick<PhonePage, 'closeNewest'>): void {
  const page: PhonePage = {
    holdsUnsaved: () => holdsUnsaved(window),
    closeNewest: () => backButton.closeNewest(),
    // The browser itself tells only of a network that was off, not of one without a way to the server.
    reconnected: () => window.dispatchEvent(new Event('online')),
  }
  Reflect.set(window, phonePageObject, page)
  answerPhone()
}
