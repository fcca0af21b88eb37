import { preloadUserComponent, UserComponent } from '@/components/widgets/usercomponent'
import { defineControl } from '../../control'
import { placed } from '../placed'

// Not on first use: it is small, and has to ask for its definition and the template compiler before it shows anything.
export const usercomp = defineControl({
  type: 'usercomp',
  fitsContent: true,
  sized: true,
  component: placed(UserComponent, ({ form, formdata = form.data }, config) => ({
    key: String(config.objkey),
    config,
    formdata,
    bdev: form.design,
  })),
  preload: preloadUserComponent,
})
