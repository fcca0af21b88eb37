import { getLang } from '@/lib/translation'

/** A class of named code examples. The library is one document: the list of its classes. */
export interface SnippetClass {
  classname: string
  classdes: string
  /** The name stands open for editing; stored like the rest. */
  editable?: boolean
  items: Snippet[]
}

export interface Snippet {
  funname: string
  example: string
  editable?: boolean
}

export const newClass = (): SnippetClass => ({
  classname: '新建分类',
  classdes: '',
  editable: true,
  items: [],
})

export const newSnippet = (): Snippet => ({ funname: '', example: '', editable: true })

/** What a search leaves: every class, with the snippets whose name holds the text. */
export function withMatches(classes: readonly SnippetClass[], text: string): SnippetClass[] {
  return classes.map((owner) => ({
    ...owner,
    items: owner.items.filter(({ funname }) => {
      const translated = getLang(funname).toLowerCase()
      return funname.includes(text) || translated.includes(text.toLowerCase())
    }),
  }))
}
