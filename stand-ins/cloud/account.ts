/** The account service: who is signed in, and the account's settings in the web build. */
import { randomUUID } from 'node:crypto'
import type { CloudService, Routes } from './service.ts'

export class AccountService implements CloudService {
  user = { nickName: 'Ann', smallAvatar: '', userId: '1001', phone: '', email: 'a**n@mail.example', name: 'ann' }
  cookies = { quor_account_cookie_pexo_openid: 'ann', quor_account_cookie_pexo_quortoken: 'stand-in-token' }
  /** The account's settings as JSON. */
  config = ''
  /** The order of the modules; the web build opens the first. */
  funSort = ['connection', 'note']

  readonly routes: Routes = {
    '/account/getUserInfo': () => this.user,
    '/account/getUserCookie': () => this.cookies,
    '/account/logout': () => undefined,
    '/account/getTokenByQuorTokenAndOpenid': () => ({ token: randomUUID() }),
    '/account/getConfig': () => ({ config: this.config }),
    '/account/saveConfig': ({ body }) => void (this.config = (body as { config: string }).config),
    '/note-api/account/getHomeFunSort': () => JSON.stringify(this.funSort),
    '/note-api/account/saveHomeFunSort': ({ body }) => void (this.funSort = (body as { funSort: string[] }).funSort),
    '/account/initAppConfig': () => undefined,
  }
}
