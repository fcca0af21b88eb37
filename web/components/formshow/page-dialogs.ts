/*
 * Pairs each dialog of a form page with the host property that opens it and with the import that
 * brings its component. isOpen hands out a ref linked to that property, so setting the property
 * shows the dialog and writing to the ref changes the host. load uses a dynamic import, so asking
 * whether a dialog is open does not fetch its code.
 */
import { toRef, type Component, type Ref } from 'vue'
import type { FormHost } from '@/components/host'

interface PageDialog {
  isOpen(host: FormHost): Ref<boolean>
  /** Takes the host as `host` and shows itself while it is open. */
  load(): Promise<{ default: Component }>
}

export const pageDialogs: PageDialog[] = [
  { isOpen: (host) => toRef(host, 'mytmpdatavisible'), load: () => import('./dialogs/DraftList.vue') },
  { isOpen: (host) => toRef(host, 'headFieldVisible'), load: () => import('./dialogs/HiddenFields.vue') },
  { isOpen: (host) => toRef(host, 'imgVisible'), load: () => import('./dialogs/ImageViewer') },
  { isOpen: (host) => toRef(host, 'pdfvisible'), load: () => import('./dialogs/PdfViewer.vue') },
  { isOpen: (host) => toRef(host, 'printmodalVisible'), load: () => import('./dialogs/PrintTemplates.vue') },
  { isOpen: (host) => toRef(host, 'flowprevisible'), load: () => import('./dialogs/FlowPreview.vue') },
  { isOpen: ({ buflow }) => toRef(buflow, 'visible'), load: () => import('./dialogs/FlowMap.vue') },
  { isOpen: (host) => toRef(host, 'formulasetshow'), load: () => import('./dialogs/Formula.vue') },
  { isOpen: (host) => toRef(host, 'flowvisible'), load: () => import('./dialogs/FlowProgress.vue') },
  { isOpen: (host) => toRef(host, 'flowlogvisible'), load: () => import('./dialogs/FlowLog.vue') },
  { isOpen: (host) => toRef(host, 'urgingshow'), load: () => import('./dialogs/Urging.vue') },
  { isOpen: (host) => toRef(host, 'handovershow'), load: () => import('./dialogs/HandOver.vue') },
  { isOpen: (host) => toRef(host, 'spvisible'), load: () => import('./dialogs/BatchApproval.vue') },
  { isOpen: (host) => toRef(host, 'importVisible'), load: () => import('./dialogs/DataImport.vue') },
  { isOpen: (host) => toRef(host, 'batchvisible'), load: () => import('./dialogs/BatchImport.vue') },
  {
    // The ref holds on to the `batchimportinfo` object found at the time of the call. If the host
    // got another object there, this ref would still follow the old one.
    isOpen: ({ batchimportinfo }) => toRef(batchimportinfo, 'colrefervisible'),
    load: () => import('./dialogs/ColumnMapping.vue'),
  },
]
