/*
 * Compiles the `clickevent` script of a sign-in form against a scope with its config and form,
 * then puts the resulting `okclick` on that same scope, so the control carries its own method.
 */
import type { Script } from '@/lib/scripts/compile'
import { compileEvents } from '@/lib/scripts/events'
import { scriptScope } from '@/lib/scripts/library'
import type { LoginDescriptor } from './descriptor'
import { loginEvents } from './events'

/** The designer's script, which runs as the control. */
export function compileAfterSignIn(config: LoginDescriptor, form?: object): Script | undefined {
  const control = scriptScope({ config, form })
  const owner = config.title || config.name || 'login'
  const { okclick } = compileEvents(loginEvents, config, { owner, host: control })
  Object.assign(control, { okclick })
  return okclick
}
