import Quill, { Delta, type Op } from 'quill'
import type { BlockEmbed as BlockEmbedBlot } from 'quill/blots/block.js'
import type ScrollBlot from 'quill/blots/scroll.js'
import { quotedMarkup } from '../markup'
import { keepFar } from './mail-markup'

const BlockEmbed = Quill.import('blots/block/embed') as typeof BlockEmbedBlot
const Scroll = Quill.import('blots/scroll') as typeof ScrollBlot

/** With the addresses of its pictures, which the shown table lacks. */
const markups = new WeakMap<Element, string>()

/** A table or another block that stays as it was written: the editor has no words for what it holds. */
export class MailTable extends BlockEmbed {
  static override blotName = 'mail-table'
  static override className = 'mail-table'
  static override tagName = 'DIV'

  static override create(given: string): HTMLElement {
    const element = super.create() as HTMLElement
    const markup = quotedMarkup(given)
    const page = new DOMParser().parseFromString(markup, 'text/html')
    for (const picture of page.querySelectorAll('img')) keepFar(picture)
    element.contentEditable = 'false'
    element.append(...page.body.children)
    markups.set(element, markup)
    return element
  }

  static override value(element: Element): string {
    return markups.get(element) ?? element.innerHTML
  }

  override format(): void {}

  /** What is copied. */
  html(): string {
    return MailTable.value(this.domNode as Element)
  }
}

/** Above and below every table there is a line to write on. */
export class MailText extends Scroll {
  override optimize(changes?: object, context?: object): void {
    if (!this.batch)
      this.children.forEach((table) => {
        if (!(table instanceof MailTable)) return
        if (!table.prev || table.prev instanceof MailTable) this.insertBefore(this.create('block'), table)
        if (!table.next) this.appendChild(this.create('block'))
      })
    super.optimize(changes as MutationRecord[], context)
  }
}

/** Adds the lines that `toMail` takes for the editor's own, so that a mail keeps those it came with. */
export function withSpareLines({ ops }: Delta): Delta {
  const isEdge = (place: number) => !ops[place] || isTable(ops[place])
  return new Delta(
    ops.flatMap((op, place) =>
      isBlank(op) && ops.length > 1 && isEdge(place - 1) && isEdge(place + 1) ? [op, { insert: '\n' }] : [op],
    ),
  )
}

const isTable = ({ insert }: Op) => typeof insert === 'object' && MailTable.blotName in insert
const isBlank = ({ insert, attributes }: Op) =>
  typeof insert === 'string' && !attributes && /^\n+$/.test(insert)
