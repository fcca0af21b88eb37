import { placeForMask } from '@/kit/mask'
import { betweenWords } from '@/kit/typed-keys'
import { loading } from './messages'
import { tellFailure } from './tell-failure'
import { getLang } from './translation'

/**
 * Shows a mask over the page while the work runs, at once or when it takes longer than some milliseconds; whoever is
 * typing by then finishes the word first. What the work itself has opened meanwhile lies above the mask. It ends in every
 * outcome, and the user reads what failed; the result is then absent.
 */
export async function withBusy<T>(
  text: string,
  work: () => Promise<T>,
  patience = 0,
): Promise<T | undefined> {
  let mask: ReturnType<typeof loading> | undefined
  const place = placeForMask()
  const cover = () => {
    mask = loading(getLang(text), place)
  }
  const callOff = patience ? betweenWords(cover, patience) : undefined
  if (!callOff) cover()
  try {
    return await work()
  } catch (error) {
    tellFailure(error)
    return undefined
  } finally {
    callOff?.()
    mask?.close()
  }
}
