/** What forms load on first use and most of them use at once. A page that stands by has the time for it. */
export const preloadedParts = [
  () => import('@/components/formitem/controls/searchbutton/SearchButton.vue'),
  () => import('@/components/formitem/controls/quickfilter/QuickFilter.vue'),
  () => import('./zolvatool/ToolButton.vue'),
  () => import('@/components/formitem/controls/upload/Upload.vue'),
  () => import('@/kit/templates/compiler'),
  () => import('@/components/formitem/controls/comment/Comments.vue'),
  () => import('@/components/formitem/controls/recordmarks/RecordMark.vue'),
  () => import('@/components/formitem/controls/flowaprrove/FlowApproval.vue'),
  () => import('@/kit/boxes'),
]
