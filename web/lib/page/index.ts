export { onFullScreenChange, toggleFullScreen } from './full-screen'
export { randomCode } from './random-code'

/** The theme's class replaces every other class of the page body. */
export function setBodyClass(theme: string): void {
  document.body.className = theme
}
