/*
 * Defines the comment list, loaded on demand. The record's value in the bound field becomes the id
 * that the comments belong to.
 */
import { missingSetting } from '@/components/comment/lack'
import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

export const comment = defineControl({
  type: 'comment',
  framed: 'group',
  unset: missingSetting,
  component: lazilyPlaced(
    () => import('@/components/comment/CommentList.vue'),
    ({ form, formdata }, config) => ({
      souceid: formdata?.[config.field ?? ''],
      config,
      bdev: form.design,
    }),
  ),
})
