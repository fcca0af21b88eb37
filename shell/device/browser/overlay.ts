import { createApp, type Component } from 'vue'

/** Shows a view over the whole app until it reports its result, or is closed without one. */
export function showOverlay(view: Component, onResult: string, props = {}): Promise<string | undefined> {
  return new Promise((resolve) => {
    const place = document.body.appendChild(document.createElement('div'))
    const end = (result?: string) => {
      app.unmount()
      place.remove()
      resolve(result)
    }
    const app = createApp(view, { ...props, [onResult]: end, onClosed: () => end() })
    app.mount(place)
  })
}
