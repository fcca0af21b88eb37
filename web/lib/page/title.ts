import { getLang } from '@/lib/translation'
import { mobiletype } from '../environment'
import { openPlatform } from '../platforms/platform'

/** Names the page where its user reads it: DingTalk has a title bar of its own. */
export async function setPageTitle(title: string): Promise<void> {
  if (mobiletype() !== 'dd') {
    document.title = getLang(title)
    return
  }
  try {
    const dingtalk = await openPlatform('dd')
    dingtalk.setTitle(getLang(title))
  } catch (error) {
    console.error(error)
  }
}
