import { loadTemplate } from '@/kit/templates'
import { defineControl } from '../../control'
import { paddedBox } from '../../item/box-style'
import { lazilyPlaced } from '../placed'

export const usertmp = defineControl({
  type: 'usertmp',
  fitsContent: true,
  sized: true,
  box: paddedBox,
  component: lazilyPlaced(
    () => import('@/components/widgets/usertemplate/UserTemplate.vue'),
    ({ form, formdata = form.data }, config) => ({ config, formdata }),
  ),
  preload: ({ options }) => loadTemplate(String(options?.temp ?? '')),
})
