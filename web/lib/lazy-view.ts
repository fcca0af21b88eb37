import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { toast } from './messages'
import { isMissingCode } from './request/failure'

/** Seconds between two tries, at most. */
const longestPause = 30

/**
 * A component whose code comes when it is drawn first. When that is lost the user reads it, and it is asked for until
 * it is there: reloading the page instead would cost what was typed.
 */
export function lazyView<View extends Component>(
  loader: AsyncComponentLoader<View>,
  loadingComponent?: Component,
): View {
  return defineAsyncComponent<View>({
    loader,
    ...(loadingComponent && { loadingComponent, delay: 0 }),
    onError(error, retry, fail, attempts) {
      if (!isMissingCode(error)) return fail()
      if (attempts === 1) toast.warning('部分页面没有加载，请检查网络，连接恢复后会自动显示', 6000)
      setTimeout(retry, Math.min(attempts, longestPause) * 1000)
    },
  })
}
