/*
 * Pairs the requests for session, sign-in and password with their HTTP method and the types sent
 * and answered; `findOperation` reads them from the merged table.
 */
import type { OpReply } from '../reply'
import type {
  Company,
  SignInReply,
  SignInRequest,
  StateReply,
  StoredSession,
  UserReply,
} from '../wire/account'
import type { PasswordRule } from '../wire/password-rule'
import { get, post, type Nothing } from './way'

/**
 * `travelsPlain` matches `sysrun_login` by name: its values go as they are in the callback form,
 * but encoded in the promise form.
 */
export const accountOperations = {
  pwdrule: get<Nothing, PasswordRule>(),
  savepwd: post<{ user: string; oldpwd: string; pwd: string }, OpReply<string>>(),
  sysrun_checkstate: get<Partial<StoredSession>, StateReply>(),
  sysrun_getmycorp: get<Nothing, OpReply<Company[]>>(),
  sysrun_login: post<SignInRequest, SignInReply>(),
  sysrun_logininfo: get<Nothing, UserReply>(),
  sysrun_loginout: get(),
  sysrun_phonevalidate: post<{ usercode: string; mobile: string }>(),
  sysrun_relogin: post<StoredSession>(),
  sysrun_savemycorp: post<{ corpcode: string }>(),
}
