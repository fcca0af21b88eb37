/** Pictures that a lost connection has kept from loading come once it is back. */
export function followPictures(): void {
  addEventListener('online', () => {
    for (const picture of document.images) {
      if (!picture.src || !picture.complete || picture.naturalWidth) continue
      // Browsers wait with lazy ones as long as something else stands in their place.
      picture.loading = 'eager'
      picture.setAttribute('src', picture.src)
    }
  })
}
