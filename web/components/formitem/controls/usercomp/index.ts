import { preloadUserComponent } from '@/components/widgets/usercomponent'
import { defineControl } from '../../control'
import UserComponentItem from './UserComponentItem.vue'

// Not on first use: it is small, and has to ask for its definition and the template compiler before it shows anything.
export const usercomp = defineControl({
  type: 'usercomp',
  fitsContent: true,
  sized: true,
  component: UserComponentItem,
  preload: preloadUserComponent,
})
