import { safeUrl } from '@common/safe-url'
import { settings } from '@/lib/settings'

declare global {
  interface Window {
    /** What the chatbot's script reads. */
    difyChatbotConfig?: { token: string; baseUrl: string; systemVariables: { user_id: string } }
  }
}

/** Shows the deployment's chatbot on the page, when it has one. */
export function startChatbot(): void {
  const { baseUrl = '', scriptUrl, token, elementId } = settings().chatbot ?? {}
  const address = safeUrl(scriptUrl)
  if (!address || !token || !elementId || document.getElementById(elementId)) return
  window.difyChatbotConfig = { token, baseUrl, systemVariables: { user_id: 'zolva' } }
  const script = document.createElement('script')
  script.src = address
  script.id = elementId
  script.defer = true
  document.head.append(script)
}
