const show = (isShown: boolean) => (event: Event) => {
  ;(event.target as HTMLElement).style.opacity = isShown ? '' : '0'
}

/** For `v-bind` on a picture: one that cannot be loaded leaves its background, without the browser's broken mark. */
export const calmPicture = { onError: show(false), onLoad: show(true) }
