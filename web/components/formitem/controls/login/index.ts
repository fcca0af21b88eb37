import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

/** A sign-in form on a page that a designer made. */
export const login = defineControl({
  type: 'login',
  box: () => ({ height: '100%', width: '100%' }),
  component: lazilyPlaced(
    () => import('@/components/login/loginform/LoginForm.vue'),
    ({ form }, config) =>
      (config.options?.visible ?? true) ? { config, form, bdev: form.design } : undefined,
  ),
})
