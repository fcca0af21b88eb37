import { askUser, followUserStamp } from '@/lib/session'
import { giveUpUnsaved } from '@/lib/unsaved'

/** In whose name requests go out now; empty without a session. */
export const signedInUser = async (): Promise<string> => (await askUser()).result?.opercode ?? ''

/** After a sign-in over a page: its own user goes on, anybody else gets a fresh page. */
export async function resumeAs(user: string | undefined, goOn: () => void): Promise<void> {
  if ((await signedInUser()) === user) {
    // They may have moved or married over night, also for the forms in this page.
    followUserStamp(`signed in ${Date.now()}`)
    return goOn()
  }
  // Nobody else may go on with this user's data.
  giveUpUnsaved(window)
  location.reload()
}
