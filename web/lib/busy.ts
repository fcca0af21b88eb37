import { placeForMask } from '@/kit/mask'
import { loading } from './messages'
import { tellFailure } from './tell-failure'
import { getLang } from './translation'

/**
 * Shows a mask over the page while the work runs, at once or when it takes longer than some milliseconds. What the work
 * itself has opened by then lies above it. The mask ends in every outcome, and the user reads what failed; the result is
 * then absent.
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
  const timer = patience ? setTimeout(cover, patience) : undefined
  if (!timer) cover()
  try {
    return await work()
  } catch (error) {
    tellFailure(error)
    return undefined
  } finally {
    clearTimeout(timer)
    mask?.close()
  }
}
