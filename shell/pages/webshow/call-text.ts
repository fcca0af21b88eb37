import type { AppKit } from './app-kit'

type Work = (this: object, app: AppKit, data: unknown) => unknown

/** Runs what a page of the platform server has the app do. */
export async function runCallText(text: string, self: object, app: AppKit, data: unknown): Promise<void> {
  const head = 'function (app,data)'
  const source = text.replace('$fun$ ()', head).replace('$fun$()', head)
  // eslint-disable-next-line no-restricted-syntax
  const work = new Function(`return (${source}\n)`)() as Work
  await work.call(self, app, data)
}
