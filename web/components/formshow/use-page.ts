import { onBeforeUnmount } from 'vue'
import { preloadControls, provideRenderers, type Renderers } from '@/components/formitem'
import { provideHost, type Host, type HostOptions, type OpeningParameters } from '@/components/host'
import { displayOfComponent } from '@/components/host/in-sight'
import { pageOptions } from '@/components/host/page-options'

/** What an opener hands to the component that shows a form or portal page. */
interface Opened {
  name?: string | undefined
  formpara?: OpeningParameters | undefined
  dialogid?: string | undefined
  dialog?: unknown
}

/**
 * For the setup of the component that shows a form or portal page: makes its host, which all that stands in the component
 * finds, and which leaves with it. The component has it load.
 */
export function usePage<Page extends Host>(
  create: (options: Partial<HostOptions>) => Page,
  renderers: Renderers,
  { name = '', formpara, dialogid = '', dialog }: Opened = {},
): Page {
  const host = create({
    ...pageOptions(),
    name,
    // The page adds to it.
    formpara: { ...formpara },
    dialogid,
    dialog,
    isDisplayed: displayOfComponent(),
    preload: (page) => preloadControls(page, renderers),
  })
  provideHost(host)
  provideRenderers(renderers)
  onBeforeUnmount(() => host.leave())
  return host
}
