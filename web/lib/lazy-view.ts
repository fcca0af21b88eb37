import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { isOutdated, lateCode } from '@common/late-code'
import { toast } from './messages'
import { failureText } from './request/failure'

/**
 * Code that comes on first use. When it is lost the user reads it, and it is asked for until it is there: reloading the
 * page instead would cost what was typed.
 */
export const loadLate = <Code>(load: () => Promise<Code>): Promise<Code> =>
  lateCode(load, () => toast.warning('部分页面没有加载，请检查网络，连接恢复后会自动显示', 6000))

/** A component whose code comes when it is drawn first. */
export function lazyView<View extends Component>(
  loader: AsyncComponentLoader<View>,
  loadingComponent?: Component,
): View {
  return defineAsyncComponent<View>({
    loader: () => loadLate(loader),
    ...(loadingComponent && { loadingComponent, delay: 0 }),
    onError(error, _retry, fail) {
      // It stays, since what waits for the view may not ask again.
      if (isOutdated(error)) toast.warning(failureText(error), 0)
      fail()
    },
  })
}
