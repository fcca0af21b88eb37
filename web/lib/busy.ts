import { error as tell, loading } from './messages'
import { failureText } from './request/failure'
import { getLang } from './translation'

/**
 * Shows a mask over the page while the work runs. The mask ends in every outcome, and the user reads what failed;
 * the result is then absent.
 */
export async function withBusy<T>(text: string, work: () => Promise<T>): Promise<T | undefined> {
  const mask = loading(getLang(text))
  try {
    return await work()
  } catch (error) {
    tell(failureText(error))
    return undefined
  } finally {
    mask.close()
  }
}
