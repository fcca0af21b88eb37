import type { PageLoader } from './pages'

/** The pages of designers and developers. */
export const designerPages = {
  '/designs': () => import('@/pages/designs/DesignListPage.vue'),
  '/mainformset': () => import('@/pages/mainformset/MainFormSet.vue'),
  '/formdesign': () => import('@/pages/formdesign/FormDesignPage.vue'),
  '/index1': () => import('@/pages/formdesign/FormDesignPage.vue'),
  '/pdesign': () => import('@/pages/pdesign/PortalDesignPage.vue'),
  '/partdesign': () => import('@/pages/partdesign/PartDesignPage.vue'),
  '/scdesign': () => import('@/pages/scdesign/ScreenDesignPage.vue'),
  '/help': () => import('@/pages/help/HelpPage.vue'),
  '/usertmp': () => import('@/pages/usertmp/UserComponentDesigner.vue'),
  '/entity': () => import('@/pages/entity/EntityPage.vue'),
  '/css': () => import('@/pages/css/StyleSheetPage.vue'),
  '/codeaudit': () => import('@/pages/codeaudit/AuditPage.vue'),
  '/buflow1': () => import('@/pages/buflow1/FlowMapDesignPage.vue'),
  '/srvrule': () => import('@/pages/srvrule/RuleFlowPage.vue'),
  '/workflow': () => import('@/pages/workflow/WorkflowPage.vue'),
  '/etl': () => import('@/pages/etl/EtlPage.vue'),
  '/taskflow': () => import('@/pages/taskflow/TaskFlowPage.vue'),
} satisfies Record<string, PageLoader>
