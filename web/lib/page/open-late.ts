import { confirm } from '../messages'

/** Opens what was waited for. After a long wait browsers block new windows until the user clicks again. */
export async function openLate(address: string, question: string, act: string): Promise<void> {
  if (!window.open(address) && (await confirm(question, act))) window.open(address)
}
