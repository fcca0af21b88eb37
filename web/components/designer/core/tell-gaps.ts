import { asMarkup } from '@/kit/escape'
import { takeBack, toast } from '@/lib/messages'

/** Shows what a stored design lacks, in place of what was lacking before; empty texts tell nothing. */
export function gapTeller(): (texts: readonly string[]) => void {
  let told: readonly string[] = []
  return (texts) => {
    const before = told
    told = texts.filter(Boolean).map(asMarkup)
    // What was just taken back can't be shown at once.
    for (const text of before) if (!told.includes(text)) takeBack(text)
    for (const text of told) toast.warning(text, 6000)
  }
}
