/** What forms load on first use and most of them use at once. A page that stands by has the time for it. */
export const preloadedParts = [
  () => import('@/components/listfilter/zolvasearchbutton/ZolvaSearchButton.vue'),
  () => import('@/components/listfilter/zolvafilter/ZolvaFilter.vue'),
  () => import('./zolvatool/ToolButton.vue'),
  () => import('@/components/formitem/controls/upload/Upload.vue'),
  () => import('@/kit/templates/compiler'),
  () => import('@/components/comment/CommentList.vue'),
  () => import('@/components/formitem/controls/recordmarks/RecordMark.vue'),
  () => import('@/components/widgets/zolvaapprove/TaskCard.vue'),
  () => import('@/kit/boxes'),
]
