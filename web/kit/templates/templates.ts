import type { VNodeChild } from 'vue'
import { lateCode } from '@common/late-code'

/** Template text that was made a program. It draws what the names of its scope hold now. */
export interface Template {
  /** `cache` belongs to the one component that draws it. */
  draw(scope: object, cache: unknown[]): VNodeChild
}

const templates = new Map<string, Template | Promise<Template>>()

/**
 * The program of a template text, made once for each text; the compiler comes with the first one. The text is a
 * designer's. Values of records never become part of it: they are in the scope.
 */
export function templateOf(text: string): Template | Promise<Template> {
  const known = templates.get(text)
  if (known) return known
  const made = lateCode(() => import('./compiler')).then(async ({ compileTemplate }) => {
    const template = await compileTemplate(text)
    templates.set(text, template)
    return template
  })
  templates.set(text, made)
  // A file of the client that could not be had is asked for again the next time.
  made.catch(() => templates.delete(text))
  return made
}

/** Ends when a template can be drawn at once. */
export const loadTemplate = async (text: string): Promise<unknown> => templateOf(text)

/** Stands for a label's value in its template, because the braces of "{v}" would mislead the parser. */
export const valueMark = '\uE000'

/** The template of a label, whose "{v}" becomes the name `v` wherever it stands. */
export function markValue(text: string): string {
  return text.replaceAll('{v}', valueMark)
}
