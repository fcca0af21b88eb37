/** What forms load on first use and most of them use at once. A page that stands by has the time for it. */
export const usualParts = [
  () => import('../formitem/controls/searchbutton/SearchButton.vue'),
  () => import('../zolvatool/ToolButton.vue'),
  () => import('../formitem/controls/upload/Upload.vue'),
  () => import('../../kit/templates/compiler'),
  () => import('../formitem/controls/comment/Comments.vue'),
  () => import('../formitem/controls/recordmarks/RecordMark.vue'),
  () => import('../../kit/boxes'),
]
